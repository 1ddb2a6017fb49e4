/*
 * Captures what stands around the structures: merged decor meshes and the fence at the edge of the
 * map. captureDecor joins the drawing of a mesh with the boxes noted in its user data.
 * captureBoundary joins the records of the posts, the bodies that carry the panels and the wire,
 * if there is one.
 */
import type { Body } from 'cannon-es';
import type { LineSegments, Mesh } from 'three';
import { toQuadruple, toTriple } from '../../../math/vectors';
import type { CapturedBoundary, CapturedDecor } from '../../contracts/original-world';
import type { PlainData } from '../../contracts/structure-blueprint';
import { captureBody } from './captured-body';
import { capturePose, captureRender } from './captured-render';
import { toPlainData } from './plain-data';
import type { SourceCatalogue } from './source-catalogue';

/** The fence round the flat map. */
export interface BoundaryParts {
  half: number;
  halfZ: number;
  /** One for each post. */
  records: readonly object[];
  /** They carry the panels. */
  bodies: readonly Body[];
  /** The wire. */
  net?: LineSegments;
}

/** A mesh of many boxes: what is drawn, and the boxes that it was merged from. */
export function captureDecor(mesh: Mesh, index: number, catalogue: SourceCatalogue): CapturedDecor {
  // Decor without a role counts as 'builder', and without solid boxes it gets an empty list. The
  // list is copied below, but its elements are still those of the user data.
  const { originalRole = 'builder', originalBoxes, solidBoxes = [] } = mesh.userData;
  return {
    sourceId: `source-decor-${index}`,
    kind: originalRole,
    sourcePose: capturePose(mesh),
    render: captureRender(mesh, catalogue),
    boxes: (toPlainData(originalBoxes) as CapturedDecor['boxes'] | undefined) ?? null,
    solidBoxes: [...solidBoxes],
  };
}

export function captureBoundary(
  { half, halfZ, records, bodies, net }: BoundaryParts,
  catalogue: SourceCatalogue,
): CapturedBoundary {
  // Panels keep the order of `bodies`. Their pose has no scale, as a physics body has none, while
  // the wire is a drawn object and gets one.
  return {
    half,
    halfZ,
    records: toPlainData(records) as PlainData,
    panels: bodies.map((body) => ({
      sourcePose: { position: toTriple(body.position), quaternion: toQuadruple(body.quaternion) },
      body: captureBody(body),
    })),
    wire: net
      ? {
          geometryRef: catalogue.geometryRef(net.geometry),
          material: catalogue.material(net.material),
          sourcePose: capturePose(net),
        }
      : null,
    pointPlanesRequireCurvedAdapter: true,
  };
}
