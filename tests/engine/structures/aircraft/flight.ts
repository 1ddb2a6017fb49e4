import { BufferGeometry, Float32BufferAttribute, Group, LineSegments, Scene, Vector3 } from 'three';
import { TerrainPhysics } from '../../../../src/engine/combat/tank/terrain-physics';
import type { HelicopterCarrier } from '../../../../src/engine/contracts/sub-world';
import type { AirliftContext, SphericalAirliftContext } from '../../../../src/engine/contracts/world-context';
import { AirliftPanel } from '../../../../src/engine/page/airlift-panel';
import { Airlift } from '../../../../src/engine/structures/aircraft/airlift';
import type { Point3 } from '../../../../src/math/vectors';
import { FakePage } from '../../../play/fake-page';
import { plainTank } from '../../plain-tank';
import { Diary } from '../film';
import { onGround, planet } from '../on-a-sphere/planet';

export const STEP = 1 / 60;

export function carrier(): HelicopterCarrier {
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new Float32BufferAttribute(new Float32Array(24), 3));
  const cables = new LineSegments(geometry);
  cables.visible = false;
  const [rotor, tailRotor] = [new Group(), new Group()];
  return { heli: new Group().add(rotor, tailRotor), rotor, tailRotor, cables, heading: 1 };
}

/** Beside the middle of the map, which is nobody's. */
export const SUMMIT = { x: 60, y: 10, z: 50 } as const;

/** A tank under a helicopter over level ground, the gate in the north of a map that is longer than wide. */
export function flight({
  landing = () => ({ x: 60, y: 4, z: 100, yaw: 0 }),
  height = (_x: number, _z: number): number => 4,
  summit = SUMMIT as Point3,
  page = new FakePage(),
} = {}) {
  const physics = new TerrainPhysics(new Float32Array(101 ** 2).fill(4), 100, 250, 5);
  const tank = physics.createTank({ x: 0, y: 4, z: 0 }, { mass: 5500, speed: 15, width: 1, length: 1 });
  const keys: Record<string, boolean> = {};
  const pause = { on: false };
  const hands = { throttle: 0, steer: 0 };
  const messages: string[] = [];
  const player = { t: plainTank() };
  const assets = carrier();
  const aims = { count: 0 };
  const context: AirliftContext = {
    scene: new Scene(),
    physics,
    player: player as AirliftContext['player'],
    touch: false,
    trackAim: () => void aims.count++,
    gate: { x: 0, y: 0, z: -220 },
    summit,
    half: 250,
    halfZ: 400,
    height,
    paused: () => pause.on,
    message: (text) => void messages.push(text),
    keys: () => keys,
    input: () => hands,
    landing,
  };
  const airlift = new Airlift(context, assets, new AirliftPanel(page));
  const fly = (seconds: number) => {
    for (let count = Math.round(seconds / STEP); count > 0; count--) {
      airlift.update(STEP);
      physics.step(STEP);
    }
  };
  const diary = new Diary();
  return { airlift, assets, tank, player, page, keys, hands, pause, messages, aims, fly, physics, diary };
}

/** The same over a planet. */
export function planetFlight() {
  const { scene, physics, surface, ground, messages, context, diary, film } = planet();
  const tank = physics.createTank({ normal: onGround(100, 200).normalize() });
  const hands = { throttle: 0, steer: 0 };
  const player = { t: plainTank(), pos: new Vector3() };
  const [summit, landing] = [onGround(-130, 0), onGround(-70, 30)];
  const lift: SphericalAirliftContext = {
    scene,
    physics,
    surface,
    player: player as SphericalAirliftContext['player'],
    touch: false,
    trackAim() {},
    gate: onGround(100, 200),
    summit,
    paused: () => false,
    message: context.message,
    keys: () => ({}),
    input: () => hands,
    landing: () => landing,
  };
  const assets = carrier();
  film(onGround(100, 200));
  const headings = new Set<string>();
  const airlift = new Airlift(lift, assets, { open() {}, close() {}, heading: (text) => void headings.add(text) });
  const fly = (seconds: number) => {
    for (let count = seconds / STEP; count > 0 && airlift.active; count--) {
      airlift.update(STEP);
      physics.step(STEP);
    }
  };
  return { airlift, assets, tank, player, hands, headings, messages, ground, summit, landing, physics, fly, diary };
}
