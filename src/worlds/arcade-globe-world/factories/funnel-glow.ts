import { BufferAttribute, type BufferGeometry, CircleGeometry, Mesh, MeshBasicMaterial } from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import { lerp } from '../../../math/scalars';

/** From the lowest sheet of lit spray to the highest: metres over the sea, and each one's strength in its middle. */
const SHEETS = { count: 9, radius: 21, height: [-24, -3], strength: [0.55, 0.08] } as const;

/** The gate's own glow lies under the globe's ground: here the fire below lights the spray in the funnel. */
export function createFunnelGlow(): Mesh<BufferGeometry, MeshBasicMaterial> {
  const sheets = Array.from({ length: SHEETS.count }, (_, index) => {
    const share = index / (SHEETS.count - 1);
    const sheet = new CircleGeometry(SHEETS.radius, 20).rotateX(-Math.PI / 2);
    const colours = new BufferAttribute(new Float32Array(4 * sheet.getAttribute('position').count).fill(1), 4);
    for (let corner = 0; corner < colours.count; corner++)
      colours.setW(corner, corner === 0 ? lerp(...SHEETS.strength, share) : 0);
    return sheet.translate(0, lerp(...SHEETS.height, share), 0).setAttribute('color', colours);
  });
  const glow = new Mesh(
    mergeGeometries(sheets),
    new MeshBasicMaterial({ color: 0xff5a1f, vertexColors: true, transparent: true, depthWrite: false }),
  );
  glow.renderOrder = 2;
  glow.userData.projectilePassThrough = true;
  return glow;
}
