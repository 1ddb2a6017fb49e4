import {
  AdditiveBlending,
  type BufferAttribute,
  type BufferGeometry,
  type Camera,
  Color,
  DirectionalLight,
  DoubleSide,
  type InstancedMesh,
  Light,
  Matrix4,
  type Mesh,
  MeshBasicMaterial,
  type MeshStandardMaterial,
  type Object3D,
  PointLight,
  ShaderMaterial,
  Sphere,
  SpotLight,
  Sprite,
  Vector3,
} from 'three';
import { INK } from './picture';
import { type Puff, puffsOf } from './puffs';

/** Points that are looked at for a letter. */
const [ACROSS, DOWN] = [2, 4];
/** Most places are lit by far less than the whole of their colour. */
const EXPOSURE = 3;
/** Nothing farther off is drawn, m. */
const REACH = 130;

interface Look {
  /** Of letters. */
  columns?: number;
  rows?: number;
  reach?: number;
  exposure?: number;
  /** How bright it is where nothing is drawn. */
  sky?: number;
  hasSmoke?: boolean;
  /** The lines of flight that a spherical world shows. */
  hasPaths?: boolean;
  /** Whatever is clear by a shader of its own is drawn as a thin veil, and labels and halos in their whole size. */
  hasGlass?: boolean;
}

/** Stands for all that is clear by a shader of its own. */
const GLASS = new MeshBasicMaterial({ transparent: true, opacity: 0.12, side: DoubleSide });

const luminance = ({ r, g, b }: Color): number => 0.3 * r + 0.59 * g + 0.11 * b;

/** What reaches a place from a scene's lamps, as its plain surfaces show it. */
function lightOf(scene: Object3D): (place: Vector3, normal: Vector3) => number {
  const lamps: Light[] = [];
  scene.traverseVisible((node) => void (node instanceof Light && node.intensity > 0 && lamps.push(node)));
  // As the renderer has it: whatever is in no scene stays at its beginning.
  for (const lamp of lamps)
    if (lamp instanceof DirectionalLight && lamp.target.parent) lamp.target.updateWorldMatrix(true, false);
  const way = new Vector3();
  const target = new Vector3();
  const beam = new Vector3();
  return (place, normal) => {
    let sum = 0;
    for (const lamp of lamps) {
      const strength = lamp.intensity * luminance(lamp.color);
      const isSun = lamp instanceof DirectionalLight;
      if (!isSun && !(lamp instanceof PointLight || lamp instanceof SpotLight)) {
        sum += strength;
        continue;
      }
      way.setFromMatrixPosition(lamp.matrixWorld);
      if (isSun) way.sub(target.setFromMatrixPosition(lamp.target.matrixWorld));
      else way.sub(place);
      const away = way.length();
      const facing = way.dot(normal) / away;
      if (facing <= 0) continue;
      if (lamp instanceof SpotLight) {
        beam.subVectors(lamp.position, lamp.target.position);
        if (beam.angleTo(way) > lamp.angle) continue;
      }
      sum += facing * (isSun ? strength : strength / (1 + away * away));
    }
    return sum / Math.PI;
  };
}

/**
 * A frame in letters, with its lamps' light on it, seen from its `render`. Shaders and shadows are left out, and smoke
 * and fire too unless they are asked for.
 */
export function litView(scene: Object3D, camera: Camera, look: Look = {}): string {
  const { columns = 72, rows = 20, reach: farthest = REACH, exposure = EXPOSURE, sky = 0, hasGlass = false } = look;
  const width = columns * ACROSS;
  const height = rows * DOWN;
  const depths = new Float32Array(width * height).fill(1);
  const shades = new Float32Array(width * height).fill(sky);
  const eye = new Vector3().setFromMatrixPosition(camera.matrixWorld);
  const toScreen = new Matrix4().multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse);
  const light = lightOf(scene);
  const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()];
  const [first, second, third] = [new Vector3(), new Vector3(), new Vector3()];
  const [normal, middle, edge] = [new Vector3(), new Vector3(), new Vector3()];
  const [colour, painted] = [new Color(), new Color()];
  const veils: (() => void)[] = [];

  const place = (corner: Vector3, out: Vector3): void => {
    out.copy(corner).applyMatrix4(toScreen);
    out.set(((out.x + 1) * width) / 2 - 0.5, ((1 - out.y) * height) / 2 - 0.5, out.z);
  };
  const fill = (paint: (at: number, depth: number) => void): void => {
    const area = (second.x - first.x) * (third.y - first.y) - (second.y - first.y) * (third.x - first.x);
    const bottom = Math.min(height - 1, Math.max(first.y, second.y, third.y));
    const right = Math.min(width - 1, Math.max(first.x, second.x, third.x));
    for (let y = Math.max(0, Math.ceil(Math.min(first.y, second.y, third.y))); y <= bottom; y++) {
      for (let x = Math.max(0, Math.ceil(Math.min(first.x, second.x, third.x))); x <= right; x++) {
        const u = ((x - first.x) * (third.y - first.y) - (y - first.y) * (third.x - first.x)) / area;
        const v = ((second.x - first.x) * (y - first.y) - (second.y - first.y) * (x - first.x)) / area;
        if (u >= 0 && v >= 0 && u + v <= 1)
          paint(y * width + x, first.z + u * (second.z - first.z) + v * (third.z - first.z));
      }
    }
  };
  const draw = (mesh: Mesh, matrix: Matrix4, tint?: Color): void => {
    const { geometry } = mesh;
    const own = [mesh.material].flat()[0]!;
    const material = (own instanceof ShaderMaterial ? GLASS : own) as MeshStandardMaterial;
    const { index, attributes, drawRange } = geometry;
    const { color, emissive, emissiveIntensity, side, vertexColors, transparent, opacity, blending } = material;
    const paints = vertexColors ? (attributes.color as BufferAttribute) : undefined;
    const isLit = !(material instanceof MeshBasicMaterial);
    const glow = isLit && emissive ? luminance(emissive) * emissiveIntensity : 0;
    // The renderer turns a mirrored mesh's faces round, but not those of a single copy.
    const mirrored = mesh.matrixWorld.determinant() < 0 ? -1 : 1;
    const end = Math.min(drawRange.start + drawRange.count, (index ?? attributes.position!).count);
    for (let at = drawRange.start; at + 2 < end; at += 3) {
      const [i, j, k] = index ? [index.getX(at), index.getX(at + 1), index.getX(at + 2)] : [at, at + 1, at + 2];
      mesh.getVertexPosition(i!, a).applyMatrix4(matrix);
      middle.subVectors(a, eye);
      if (middle.lengthSq() > farthest * farthest) continue;
      mesh.getVertexPosition(j!, b).applyMatrix4(matrix);
      mesh.getVertexPosition(k!, c).applyMatrix4(matrix);
      normal.subVectors(b, a).cross(edge.subVectors(c, a)).multiplyScalar(mirrored).normalize();
      if (normal.dot(middle) >= 0) {
        if (side !== DoubleSide) continue;
        normal.negate();
      }
      place(a, first);
      place(b, second);
      place(c, third);
      // What reaches behind the eye would be turned inside out.
      if (Math.max(first.z, second.z, third.z) > 1) continue;
      colour.copy(color);
      if (paints) colour.multiply(painted.fromBufferAttribute(paints, i!));
      if (tint) colour.multiply(tint);
      middle.copy(a).add(b).add(c).divideScalar(3);
      const shade = luminance(colour) * (isLit ? light(middle, normal) : 1) + glow;
      if (!transparent) {
        fill((point, depth) => {
          if (depth >= depths[point]!) return;
          depths[point] = depth;
          shades[point] = shade;
        });
        continue;
      }
      const alpha = opacity * (paints?.itemSize === 4 ? paints.getW(i!) : 1);
      const corners = [first.clone(), second.clone(), third.clone()] as const;
      veils.push(() => {
        first.copy(corners[0]);
        second.copy(corners[1]);
        third.copy(corners[2]);
        fill((point, depth) => {
          if (depth >= depths[point]!) return;
          const behind = shades[point]!;
          shades[point] = blending === AdditiveBlending ? behind + alpha * shade : behind + alpha * (shade - behind);
        });
      });
    }
  };

  /** Each point of a path is two corners at one place, which only its shader draws apart. */
  const trace = ({ geometry, material }: Mesh<BufferGeometry, MeshBasicMaterial>): void => {
    const points = geometry.getAttribute('position');
    const dots = new Set<number>();
    for (let point = 0; point < geometry.drawRange.count / 6; point++) {
      place(a.fromBufferAttribute(points, 2 * point), first);
      place(b.fromBufferAttribute(points, 2 * point + 2), second);
      if (Math.max(first.z, second.z) > 1) continue;
      const steps = Math.min(4 * width, Math.ceil(2 * Math.hypot(second.x - first.x, second.y - first.y)));
      for (let step = 0; step <= steps; step++) {
        const { x, y, z } = third.lerpVectors(first, second, step / (steps || 1));
        for (const [column, row] of [
          [Math.floor(x), Math.floor(y)],
          [Math.ceil(x), Math.ceil(y)],
        ] as const) {
          const at = row * width + column;
          if (column >= 0 && column < width && row >= 0 && row < height && z < depths[at]!) dots.add(at);
        }
      }
    }
    const shade = luminance(material.color);
    for (const at of dots) shades[at] = shades[at]! + material.opacity * (shade - shades[at]!);
  };

  const drawSprite = ({ matrixWorld, scale, material }: Sprite): void => {
    middle.setFromMatrixPosition(matrixWorld);
    place(middle, first);
    const [right, up] = [0, 1].map((axis) => edge.setFromMatrixColumn(camera.matrixWorld, axis).clone());
    place(edge.copy(middle).addScaledVector(right!, scale.x / 2), second);
    place(edge.copy(middle).addScaledVector(up!, scale.y / 2), third);
    const [across, high] = [second.x - first.x, first.y - third.y];
    const { x, y, z } = first;
    if (z > 1) return;
    const shade = luminance(material.color);
    for (let row = Math.max(0, Math.ceil(y - high)); row <= Math.min(height - 1, y + high); row++) {
      for (let column = Math.max(0, Math.ceil(x - across)); column <= Math.min(width - 1, x + across); column++) {
        const at = row * width + column;
        if (z < depths[at]!) shades[at] = shades[at]! + 0.5 * material.opacity * (shade - shades[at]!);
      }
    }
  };

  const sphere = new Sphere();
  const matrix = new Matrix4();
  const isNear = (mesh: Mesh, world: Matrix4): boolean => {
    if (!mesh.geometry.boundingSphere) mesh.geometry.computeBoundingSphere();
    sphere.copy(mesh.geometry.boundingSphere!).applyMatrix4(world);
    return sphere.distanceToPoint(eye) < farthest;
  };
  scene.traverseVisible((node) => {
    node.updateWorldMatrix(true, false);
    const mesh = node as InstancedMesh;
    if (node instanceof Sprite && hasGlass) veils.push(() => drawSprite(node));
    else if (node instanceof Sprite) {
      place(middle.setFromMatrixPosition(node.matrixWorld), first);
      const [x, y] = [Math.round(first.x), Math.round(first.y)];
      const at = y * width + x;
      if (x >= 0 && x < width && y >= 0 && y < height && first.z < depths[at]!) shades[at] = 1;
    }
    if (!mesh.isMesh || mesh.layers.mask !== 1) return;
    // A far view lies about the eye, wherever it is.
    const isClear = [mesh.material].flat()[0] instanceof ShaderMaterial;
    if (isClear && !(hasGlass && mesh.parent?.name !== 'far-view')) return;
    if ('instanceCount' in mesh.geometry) return;
    if (mesh.geometry.hasAttribute('course')) {
      if (look.hasPaths) veils.push(() => trace(node as Mesh<BufferGeometry, MeshBasicMaterial>));
      return;
    }
    if (!mesh.isInstancedMesh) {
      if (isNear(mesh, mesh.matrixWorld)) draw(mesh, mesh.matrixWorld);
      return;
    }
    for (let copy = 0; copy < mesh.count; copy++) {
      mesh.getMatrixAt(copy, matrix);
      matrix.premultiply(mesh.matrixWorld);
      if (!isNear(mesh, matrix)) continue;
      const tint = mesh.instanceColor && new Color().fromArray(mesh.instanceColor.array, 3 * copy);
      draw(mesh, matrix, tint ?? undefined);
    }
  });
  for (const veil of veils) veil();
  if (look.hasSmoke) {
    const puffs: Puff[] = [];
    scene.traverseVisible((node) => void puffs.push(...puffsOf(node)));
    puffs.sort((one, other) => other.place.distanceToSquared(eye) - one.place.distanceToSquared(eye));
    const right = new Vector3().setFromMatrixColumn(camera.matrixWorld, 0);
    for (const { place: at, radius, colour, opacity, heat } of puffs) {
      const shade = heat > 0.4 ? 1 : luminance(colour);
      place(at, first);
      place(edge.copy(at).addScaledVector(right, radius), second);
      const reach = Math.hypot(second.x - first.x, second.y - first.y);
      for (let y = Math.max(0, Math.ceil(first.y - reach)); y <= Math.min(height - 1, first.y + reach); y++) {
        for (let x = Math.max(0, Math.ceil(first.x - reach)); x <= Math.min(width - 1, first.x + reach); x++) {
          const thinned = opacity * (1 - ((x - first.x) ** 2 + (y - first.y) ** 2) / reach ** 2);
          const point = y * width + x;
          if (thinned <= 0 || first.z >= depths[point]!) continue;
          shades[point] = shades[point]! + thinned * (shade - shades[point]!);
        }
      }
    }
  }

  const letterAt = (row: number, column: number): string => {
    let sum = 0;
    for (let point = 0; point < ACROSS * DOWN; point++) {
      sum += shades[(row * DOWN + Math.floor(point / ACROSS)) * width + column * ACROSS + (point % ACROSS)]!;
    }
    const brightness = Math.min(0.999, ((exposure * sum) / (ACROSS * DOWN)) ** 0.6);
    return brightness < 0.01 ? ' ' : INK[Math.floor(brightness * INK.length)]!;
  };
  return Array.from({ length: rows }, (_, row) =>
    Array.from({ length: columns }, (_, column) => letterAt(row, column))
      .join('')
      .trimEnd(),
  ).join('\n');
}
