import type { ConvexPolyhedron, Sphere } from 'cannon-es';
import type { MeshLambertMaterial } from 'three';
import type { DestructibleStructure } from '../../../../src/engine/structures/model/destructible-structure';
import { FinishedMaterial } from '../../../../src/engine/structures/model/finished-material';
import { captureDetails } from '../../../../src/models/details/detail-boxes';

/** Everything that play can notice of a structure's parts, part by part. */
export function describeParts({ parts, body }: DestructibleStructure) {
  return [...parts.values()].map(({ id, m, hp, tag, supports, shape, convex, load, inside, ...rules }) => {
    const { color, emissive, side, flatShading, opacity } = m.material as MeshLambertMaterial;
    const index = shape ? body.shapes.indexOf(shape) : -1;
    const { need, roof, halfGable, rigidChildren, supportHinge, breakSegments, crushable } = rules as typeof rules & {
      crushable?: boolean;
    };
    return {
      id,
      hp,
      tag,
      geometry: m.geometry.uuid,
      material: [color.getHex(), emissive.getHex(), side, flatShading, opacity],
      finish: m.material instanceof FinishedMaterial ? m.material.finish : undefined,
      place: [...m.position.toArray(), ...m.quaternion.toArray(), ...m.scale.toArray()],
      marks: m.userData,
      details: captureDetails(m),
      rules: { supports, need, roof, halfGable, rigidChildren, supportHinge, breakSegments, crushable, convex, load },
      inside: inside && probes.map(inside),
      shape: shape && {
        type: shape.type,
        reach: shape.boundingSphereRadius,
        radius: (shape as Sphere).radius,
        vertices: (shape as ConvexPolyhedron).vertices?.map((vertex) => vertex.toArray()),
        filter: [shape.collisionFilterGroup, shape.collisionFilterMask, shape.collisionResponse],
        place: [body.shapeOffsets[index]?.toArray(), body.shapeOrientations[index]?.toArray()],
      },
    };
  });
}

/** Points all over the unit box and a little beyond it. */
const places = [-0.52, -0.3, 0, 0.3, 0.52];
const probes = places.flatMap((x) => places.flatMap((y) => places.map((z) => ({ x, y, z }))));
