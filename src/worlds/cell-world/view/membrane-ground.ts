import {
  type BufferGeometry,
  Color,
  Float32BufferAttribute,
  type Mesh,
  MeshStandardMaterial,
  type Object3D,
  Vector3,
  Vector4,
} from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import { addMesh, listOf } from '../../cell-creatures/meshes';
import { heightGridGeometry } from '../../underworld-terrain';
import { GRID } from '../layout';
import type { OwnDnaHit } from '../own-dna';
import type { ViewedSite } from '../site';
import { applyGroundShader, type MembraneUniforms, WAVES } from './ground-shader';
import { groundTexture } from './ground-texture';

/** Grid cells of level ground that are drawn beyond each edge, for the fog to swallow. */
const APRON = 7;
/** The damage that makes a wave of full strength. */
const FULL_WAVE = 4;

function groundGeometry({ height }: ViewedSite): BufferGeometry {
  const segments = GRID.segments + 2 * APRON;
  const width = segments * GRID.cell;
  const along = (index: number) => index * GRID.cell - width / 2;
  const heights = listOf((segments + 1) ** 2, (point) =>
    height(along(point % (segments + 1)), along(Math.floor(point / (segments + 1)))),
  );
  const geometry = heightGridGeometry(heights, { width, depth: width, segments, depthSegments: segments });
  const places = geometry.getAttribute('position');
  const colours: number[] = [];
  const uvs: number[] = [];
  const colour = new Color();
  for (let point = 0; point < places.count; point++) {
    const [x, z] = [places.getX(point), places.getZ(point)];
    const lightness = 0.26 + 0.035 * Math.sin(0.13 * x) * Math.cos(0.12 * z) + 0.015 * Math.sin(0.044 * x + 0.09 * z);
    colour.setHSL(0.414 + 0.018 * Math.sin(0.035 * x + 0.028 * z), 0.3, lightness);
    colours.push(colour.r, colour.g, colour.b);
    uvs.push(x / GRID.width, z / GRID.depth);
  }
  return geometry
    .setAttribute('color', new Float32BufferAttribute(colours, 3))
    .setAttribute('uv', new Float32BufferAttribute(uvs, 2));
}

/** The living ground: one draw call, with the window over the well and the injuries' waves in its shader. */
export class MembraneGround {
  readonly mesh: Mesh;
  readonly uniforms: MembraneUniforms = {
    cellTime: { value: 0 },
    cellHealth: { value: 1 },
    cellWaves: { value: listOf(WAVES, () => new Vector4(0, 0, -100, 0)) },
  };

  constructor(parent: Object3D, site: ViewedSite) {
    const grain = groundTexture(site.ctx.supplies.makeCanvas);
    const material = new MeshStandardMaterial({
      vertexColors: true,
      map: grain,
      bumpMap: grain,
      bumpScale: 0.16,
      roughness: 0.5,
      metalness: 0.02,
      envMapIntensity: 0.18,
    });
    applyGroundShader(material, this.uniforms, site.layout.own);
    this.mesh = addMesh(parent, groundGeometry(site), material);
  }

  update(clock: number, health: number, injuries: readonly OwnDnaHit[]): void {
    const { cellTime, cellHealth, cellWaves } = this.uniforms;
    cellTime.value = clock;
    cellHealth.value = health;
    for (let slot = 0; slot < injuries.length; slot++) {
      const { position, time, damage } = injuries[slot]!;
      cellWaves.value[slot]!.set(position[0], position[2], time, Math.min(1, damage / FULL_WAVE));
    }
  }
}

/** Bends a flat mark with a geometry of its own to the ground under it; on a slope half of it would be buried. */
export function drape<Mark extends Mesh>(mark: Mark, height: HeightAt): Mark {
  const places = mark.geometry.getAttribute('position');
  const level = height(mark.position.x, mark.position.z);
  const vertex = new Vector3();
  for (let index = 0; index < places.count; index++) {
    mark.localToWorld(vertex.fromBufferAttribute(places, index));
    vertex.y += height(vertex.x, vertex.z) - level;
    mark.worldToLocal(vertex);
    places.setXYZ(index, vertex.x, vertex.y, vertex.z);
  }
  return mark;
}
