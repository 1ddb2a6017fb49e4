import { Body, Box, ConvexPolyhedron, type Quaternion, Vec3, World } from 'cannon-es';
import { Scene, Vector3 } from 'three';
import type { DebrisItem } from '../../../src/engine/contracts/debris';
import type { GameEntity } from '../../../src/engine/contracts/game-entity';
import type { BodyKit } from '../../../src/engine/contracts/physics-host';
import type { StructureContext } from '../../../src/engine/contracts/structure-context';

const vec = ({ x, y, z }: { x: number; y: number; z: number }) => new Vec3(x, y, z);

/** Bodies and shapes as the game makes them, without a step: blasts reach everything, hinges are only noted. */
export function plainBodies(hinges: unknown[] = []): BodyKit {
  const world = new World();
  const kit: Partial<BodyKit> = {
    world,
    compound(position, quaternion) {
      const body = new Body({ mass: 0, position: vec(position), quaternion: quaternion as Quaternion });
      world.addBody(body);
      return body;
    },
    block(body, size, offset, quaternion) {
      const shape = new Box(vec(size).scale(0.5));
      body.addShape(shape, vec(offset), quaternion as Quaternion);
      return shape;
    },
    convex(body, scale, offset, quaternion, { vertices, faces }) {
      const corners = vertices.map(([x, y, z]) => new Vec3(x * scale.x, y * scale.y, z * scale.z));
      const shape = new ConvexPolyhedron({ vertices: corners, faces: faces.map((face) => [...face]) });
      body.addShape(shape, vec(offset), quaternion as Quaternion);
      return shape;
    },
    removeBlock: (body, shape) => void body.removeShape(shape),
    remove: (body) => void (body && world.removeBody(body)),
    blastExposures: () => new Map(),
    temporaryHinge(body) {
      hinges.push(body);
      return undefined;
    },
    links: {
      max: 16,
      links: [],
      dropBody() {},
      hinge(dynamic, _anchor, a, b, alive) {
        hinges.push({ a: a.toArray(), b: b.toArray(), alive: alive() });
        return { dynamic } as never;
      },
    },
  };
  return kit as BodyKit;
}

/** A world of one structure that writes down what the structure asks of it. */
export function structureYard(physics = plainBodies()) {
  const scene = new Scene();
  const debris: DebrisItem[] = [];
  const rewards: [number, string | undefined][] = [];
  const messages: string[] = [];
  const explosions: { position: Vector3; radius: number; damage: number }[] = [];
  const entities: GameEntity[] = [];
  const context: StructureContext = {
    scene,
    physics,
    height: () => 0,
    register: (entity) => void entities.push(entity),
    reward: (points, text) => void rewards.push([points, text]),
    message: (text) => void messages.push(text),
    explode({ x, y, z }, radius, damage) {
      explosions.push({ position: new Vector3(x, y, z), radius, damage });
      return true;
    },
    detach(m, velocity) {
      scene.attach(m);
      const item = { m, v: { ...velocity }, body: new Body({ mass: 1 }) } as unknown as DebrisItem;
      debris.push(item);
      return item;
    },
  };
  return { context, scene, debris, rewards, messages, explosions, entities };
}
