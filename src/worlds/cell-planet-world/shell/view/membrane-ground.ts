import { BufferAttribute, BufferGeometry, Mesh, type PerspectiveCamera, type Sphere, Vector3 } from 'three';
import type { SurfaceFrame } from '../../../../engine/contracts/spherical-surface';
import { ShownBlocks } from '../../../../engine/library';
import { smoothBetween } from '../../../../math/scalars';
import { VIEW_STEP, WideView } from '../../../../models/kit/wide-view';
import { surfaceFrame } from '../../../planet-trajectory';
import type { BarePlanet } from '../../surface/bare-planet';
import { cellTerrainMaterial, type GroundTint, type GroundWindow } from './terrain-material';

const SEGMENTS = {
  desktop: { widthSegments: 384, heightSegments: 192 },
  mobile: { widthSegments: 256, heightSegments: 128 },
  detailed: { widthSegments: 256, heightSegments: 160 },
};
/** The membrane is drawn in blocks of so many segments each way. */
const BLOCK = 8;
/** The fine ground reaches so far from its anchor, which moves when the tank has left it by so much; m. */
const CAP = { reach: 90, slack: 8 };
/** Full within the first distance from a tree's foot and gone at the second, m; and the share of the sun it takes. */
const TREE_SHADE = { core: 1.5, reach: 6, depth: 0.8 };

/** The drawn ground. The detailed planet is too coarse to stand on, so a fine cap goes along under the tank. */
export class MembraneGround {
  readonly membrane: Mesh;
  readonly contactCap: Mesh;
  readonly segments: { readonly widthSegments: number; readonly heightSegments: number };
  readonly groundWindow: GroundWindow;
  capFrame: SurfaceFrame = surfaceFrame(new Vector3(0, 1, 0));
  private readonly blocks: ShownBlocks;
  /** Round each block, with room for the camera's next steps. */
  private readonly balls: readonly Sphere[];
  private readonly view = new WideView();

  constructor(
    private readonly planet: BarePlanet,
    biogeography: GroundTint,
  ) {
    const { ctx, scene, terrain } = planet;
    const { compact } = terrain;
    const window = { normal: this.capFrame.up.clone(), cos: Math.cos(CAP.reach / terrain.radius) };
    const material = (isGlobal: boolean) => cellTerrainMaterial(planet, window, isGlobal, biogeography);
    this.groundWindow = window;
    this.segments = compact ? SEGMENTS[ctx.mobileDevice ? 'mobile' : 'desktop'] : SEGMENTS.detailed;
    this.membrane = new Mesh(terrain.geometry(this.segments), material(true));
    this.membrane.name = 'cell-membrane';
    // Its slopes are gentler than the sun's rays: it would throw no shadow but on its far side.
    this.membrane.receiveShadow = true;
    this.blocks = new ShownBlocks(this.membrane.geometry, sortIntoBlocks(this.membrane.geometry, this.segments));
    this.balls = this.blocks.balls();
    for (const ball of this.balls) ball.radius += 2 * VIEW_STEP;
    this.contactCap = new Mesh(compact ? new BufferGeometry() : terrain.createPatchGeometry(), material(false));
    this.contactCap.visible = !compact;
    this.contactCap.receiveShadow = true;
    scene.add(this.membrane, this.contactCap);
  }

  /** For frames without shadows. It stays when a tree has gone, as the dark floor of a wood would. */
  shadeUnder(trees: readonly Vector3[]): void {
    const { geometry } = this.membrane;
    const { widthSegments, heightSegments } = this.segments;
    const places = geometry.getAttribute('position');
    const shade = new Float32Array(places.count);
    const place = new Vector3();
    const rowAt = (polar: number) => Math.round((polar / Math.PI) * heightSegments);
    const spread = TREE_SHADE.reach / this.planet.terrain.radius;
    for (const foot of trees) {
      const polar = Math.acos(foot.y / foot.length());
      const end = Math.min(places.count, (rowAt(polar + spread) + 1) * (widthSegments + 1));
      for (let at = Math.max(0, rowAt(polar - spread)) * (widthSegments + 1); at < end; at++) {
        const away = place.fromBufferAttribute(places, at).distanceTo(foot);
        shade[at]! += (TREE_SHADE.depth - shade[at]!) * (1 - smoothBetween(TREE_SHADE.core, TREE_SHADE.reach, away));
      }
    }
    geometry.setAttribute('treeShade', new BufferAttribute(shade, 1));
  }

  /** Once a frame, when the camera has its place: only what may be seen is drawn. */
  show(camera: PerspectiveCamera, isBehindPlanet: (ball: Sphere) => boolean): void {
    const { view, blocks, balls } = this;
    if (view.holds(camera)) return;
    view.follow(camera);
    blocks.show((block) => {
      const ball = balls[block]!;
      return view.shows(ball.center, ball.radius) && !isBehindPlanet(ball);
    });
  }

  follow({ up, forward }: SurfaceFrame): void {
    const { terrain } = this.planet;
    if (terrain.compact || up.distanceTo(this.capFrame.up) * terrain.radius <= CAP.slack) return;
    this.capFrame = surfaceFrame(up, forward);
    this.contactCap.geometry.dispose();
    this.contactCap.geometry = terrain.createPatchGeometry({ normal: up, forward });
    this.groundWindow.normal.copy(up);
  }
}

/** Puts the triangles of each block of a sphere side by side, and gives their counts of corners. */
function sortIntoBlocks({ index }: BufferGeometry, { widthSegments, heightSegments }: MembraneGround['segments']) {
  const source = index!.array.slice();
  const sizes: number[] = [];
  let count = 0;
  for (let top = 0; top < heightSegments; top += BLOCK) {
    for (let left = 0; left < widthSegments; left += BLOCK) {
      const start = count;
      for (let row = top; row < Math.min(heightSegments, top + BLOCK); row++) {
        // At the poles a segment has one triangle, elsewhere two.
        const corners = row === 0 || row === heightSegments - 1 ? 3 : 6;
        const rowStart = row === 0 ? 0 : 3 * widthSegments + 6 * (row - 1) * widthSegments;
        const stretch = source.subarray(
          rowStart + corners * left,
          rowStart + corners * Math.min(widthSegments, left + BLOCK),
        );
        index!.array.set(stretch, count);
        count += stretch.length;
      }
      sizes.push(count - start);
    }
  }
  return sizes;
}
