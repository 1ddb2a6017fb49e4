import {
  BufferAttribute,
  BufferGeometry,
  Color,
  DoubleSide,
  Group,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  RingGeometry,
} from 'three';
import type { HelicopterCarrier } from '../../../engine/contracts/sub-world';
import { helicopterHull, helicopterLamps, rotorBlades } from './helicopter-hull';

const BLUR = new Color(0x9aa7ad);
const TIP_BLUR = new Color(0xe4ba6c);

/** The loader helicopter. Its materials need nothing of the cave: it flies on in daylight. */
export function buildHelicopter(): HelicopterCarrier {
  const paint = new MeshStandardMaterial({ vertexColors: true, flatShading: true, roughness: 0.62, metalness: 0.25 });
  const blur = new MeshBasicMaterial({ vertexColors: true, transparent: true, depthWrite: false, side: DoubleSide });
  blur.forceSinglePass = true;

  const hull = new Mesh(helicopterHull(), paint);
  hull.castShadow = hull.receiveShadow = true;
  const rotor = new Group().add(new Mesh(rotorBlades(30, 0.6, 0.16), paint), new Mesh(blurredDisc(15), blur));
  rotor.position.set(0, 6, 0);
  const tailBlades = rotorBlades(5, 0.35, 0.15).rotateZ(Math.PI / 2);
  const tailRotor = new Group().add(new Mesh(tailBlades, paint), new Mesh(blurredDisc(2.5).rotateZ(Math.PI / 2), blur));
  tailRotor.position.set(0.5, 5, -20);
  const lamps = new Mesh(helicopterLamps(), new MeshBasicMaterial({ vertexColors: true }));
  const heli = new Group().add(hull, lamps, rotor, tailRotor);
  heli.name = 'loader-helicopter';

  const ends = new BufferGeometry().setAttribute('position', new BufferAttribute(new Float32Array(8 * 3), 3));
  const cables = new LineSegments(ends, new LineBasicMaterial({ color: 0xccb991 }));
  return { heli, rotor, tailRotor, cables, heading: 0 };
}

/** What the eye keeps of four blades that turn about y: a smear behind each, and the ring of their tips. */
function blurredDisc(radius: number): BufferGeometry {
  const [sectors, rings] = [64, 12];
  const disc = new RingGeometry(0.08 * radius, radius, sectors, rings).rotateX(-Math.PI / 2);
  const colours = new Float32Array(4 * (sectors + 1) * (rings + 1));
  for (let vertex = 0; 4 * vertex < colours.length; vertex++) {
    const ring = Math.floor(vertex / (sectors + 1));
    const nearBlade = (((vertex % (sectors + 1)) + sectors / 4 - 1) % (sectors / 4)) / (sectors / 4);
    const isTip = ring === rings - 1;
    (isTip ? TIP_BLUR : BLUR).toArray(colours, 4 * vertex);
    colours[4 * vertex + 3] = ring === rings ? 0 : (isTip ? 0.12 : 0.03) + 0.2 * nearBlade ** 3;
  }
  return disc.setAttribute('color', new BufferAttribute(colours, 4));
}
