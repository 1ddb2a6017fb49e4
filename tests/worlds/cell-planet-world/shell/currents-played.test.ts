import {
  type BufferGeometry,
  type InstancedMesh,
  type Material,
  Matrix4,
  type Mesh,
  type MeshStandardMaterial,
  Vector3,
} from 'three';
import { beforeAll, describe, expect, test, vi } from 'vitest';
import { visitVertices } from '../../../../src/models/kit/mesh-vertices';
import { pumpPhase } from '../../../../src/worlds/cell-planet-world/shell/currents/pump-cycle';
import { streamDirection, streamFlow } from '../../../../src/worlds/cell-planet-world/shell/currents/stream-circle';
import { readPanel } from '../../../../src/worlds/cell-planet-world/shell/hud/read-panel';
import { board, putDown, shootAt, steerTo } from '../../../play/bots/threat-bot';
import { drawnSpheres, isShown } from '../../../play/drawn-things';
import { type PlanetGame, planetGame } from '../../../play/games/planet-game';

describe('pump and carriers, played', () => {
  let at: PlanetGame;
  beforeAll(async () => {
    at = await planetGame();
    at.game.godMode.set(true);
  });

  const waitFor = (second: number) =>
    at.pass(13, () => Math.abs(pumpPhase(at.planet.clock.time).local - second) < 0.01);

  test('the stream carries a tank that stands in it, and its drops drift the same way', () => {
    const { planet, game, pass, draw } = at;
    const drops = planet.circulation.root.getObjectByName('cytoplasm-stream') as InstancedMesh;
    const matrix = new Matrix4();
    const dropAt = (): Vector3 => {
      draw();
      drops.getMatrixAt(Math.floor(drops.count / 2), matrix);
      return new Vector3().setFromMatrixPosition(matrix);
    };
    // On a slope: on level ground a tank that has been parked holds.
    const middle = streamDirection(1.2);
    const flow = streamFlow(middle);
    putDown(at, middle, planet.terrain.surfacePoint(streamDirection(1.3)));
    pass(1);
    const [tank, drop] = [game.player.pos.clone(), dropAt()];
    const [longest] = [0, 1, 2]
      .map((axis) => new Vector3().setFromMatrixColumn(matrix, axis))
      .sort((one, other) => other.length() - one.length());
    expect(Math.abs(longest!.normalize().dot(streamFlow(drop.clone().normalize()))), 'drawn out by it').toBeCloseTo(
      1,
      1,
    );
    const { version } = drops.instanceMatrix;
    pass(0.1);
    expect(dropAt().sub(drop).dot(flow)).toBeGreaterThan(0.4);
    expect(drops.instanceMatrix.version).toBeGreaterThan(version);
    pass(4);
    expect(game.player.pos.clone().sub(tank).dot(flow)).toBeGreaterThan(4);
  });

  test('a tank drives over the rim and is thrown, higher after a shell on the valve', () => {
    const { planet, game, pass } = at;
    const pump = planet.pumps.entities[0]!;
    const ahead = pump.point(0, 30);
    const lung = pump.look.root.getObjectByName(`${pump.id}-soft-lung`)!;
    const highestThrow = (): number => {
      let highest = 0;
      waitFor(4.9);
      pass(5, () => {
        highest = Math.max(highest, game.player.pos.length() - pump.pos.length());
      });
      return highest;
    };

    waitFor(4.9);
    const swollen = lung.scale.y;
    waitFor(5.6);
    const jet = pump.look.root.getObjectByName(`${pump.id}-flow-direction`) as Mesh<BufferGeometry, Material>;
    expect(jet.material.opacity).toBeGreaterThan(0.3);
    waitFor(6.5);
    expect(swollen).toBeGreaterThan(1.5 * lung.scale.y);
    expect(isShown(lung, planet.scene)).toBe(true);
    putDown(at, pump.point(0, -20), ahead);
    let highest = 0;
    pass(10, () => {
      steerTo(at, pump.pos, 7);
      highest = Math.max(highest, planet.terrain.signedDistance(game.player.pos));
      return game.player.pos.distanceTo(pump.pos) < 2.5;
    });
    expect(game.player.pos.distanceTo(pump.pos)).toBeLessThan(2.5);
    expect(readPanel(planet).circulation?.hint).toMatch(/^Центр поры подбрасывает/);
    expect(highest).toBeGreaterThan(0.3);
    waitFor(3.5);
    putDown(at, pump.pos, ahead);
    const plain = highestThrow();

    waitFor(0.1);
    putDown(at, pump.point(-7, -26), pump.aimPoint());
    pass(0.5);
    const valve = pump.look.valve as Mesh<BufferGeometry, MeshStandardMaterial>;
    const calm = valve.material.emissiveIntensity;
    shootAt(at, pump.aimPoint());
    pass(0.5);
    expect(valve.material.emissiveIntensity).toBeGreaterThan(2 * calm);
    expect(readPanel(planet).circulation?.text).toMatch(/^ПОРА .* М · ВДОХ · .* С · ЗАРЯЖЕНА$/);
    waitFor(3.5);
    putDown(at, pump.pos, ahead);
    const charged = highestThrow();
    expect(plain).toBeGreaterThan(10);
    expect(charged).toBeGreaterThan(1.15 * plain);

    pump.hit(pump.hp);
    pass(0.1);
    expect([isShown(lung, planet.scene), planet.props.bodies.has(pump.descriptors[0]!.id)]).toEqual([false, false]);
    expect(readPanel(planet).circulation).toBeNull();
    waitFor(3.5);
    putDown(at, pump.pos, ahead);
    expect(highestThrow()).toBeLessThan(3);
  });

  test('put on a deck, the tank rides round the planet', () => {
    const { planet, world, pass } = at;
    const { traffic } = planet;
    const id = 'vesicle-carrier-2';
    board(at, id);
    pass(1);
    const { wheelPhase } = at.game.player;
    pass(traffic.state().route.period - 1);
    // Driving so far would turn them by 1200 rad.
    expect(Math.abs(at.game.player.wheelPhase - wheelPhase), 'its own wheels rest').toBeLessThan(200);

    const [first, second] = traffic.entities;
    expect(first!.pos.distanceTo(second!.pos)).toBeGreaterThan(35);
    const support = world.deckSupport();
    expect(support?.id).toBe(id);
    for (const { minGap } of support!.belts) expect(Math.abs(minGap)).toBeLessThan(0.25);
    expect(readPanel(planet).circulation?.label).toBe('ЖИВОЙ ТРАНСПОРТ');
  });

  test('shells burst a carrier; its cargo keeps its speed, lands and leaves a spill', () => {
    const { planet, pass, draw } = at;
    const { traffic, circulation, physics, scene } = planet;
    const carrier = traffic.entities[0]!;
    const hull = (): Vector3 => carrier.pos.clone().addScaledVector(carrier.body.velocity, 0.5);
    putDown(at, traffic.predict(carrier.id, -1)!.position.addScaledVector(carrier.body.velocity, -4), carrier.pos);
    pass(0.5);
    const slips: number[] = [];
    planet.bus.listen({
      event({ type, id }) {
        if (type !== 'traffic-ruptured' || id !== carrier.id) return;
        const [one, other] = traffic.cargo;
        expect(one!.body.position.distanceTo(other!.body.position)).toBeGreaterThan(4);
        for (const { body } of traffic.cargo) slips.push(body.velocity.distanceTo(carrier.body.velocity));
        expect(carrier.body.velocity.length()).toBeGreaterThan(8);
      },
    });
    for (let shots = 0; shots < 5 && carrier.alive; shots++) shootAt(at, hull);

    expect(carrier.phase).toBe('ruptured');
    expect([carrier.root, ...traffic.cargo.map(({ group }) => group)].map((node) => isShown(node, scene))).toEqual([
      false,
      true,
      true,
    ]);
    expect(physics.world.bodies).not.toContain(carrier.body);
    expect(circulation.spills).toHaveLength(1);
    const { quaternion } = traffic.cargo[0]!.group;
    const turn = quaternion.clone();
    pass(2);
    expect(quaternion.angleTo(turn), 'it tumbles').toBeGreaterThan(0.3);
    draw();
    const { position } = circulation.spills[0]!;
    const isRinged = drawnSpheres(scene).some(
      ({ center, radius }) => center.distanceTo(position) < 3 && Math.abs(radius - 20) < 2,
    );
    expect(isRinged).toBe(true);
    const ring = circulation.root.children.find((mesh) => mesh.visible && !(mesh as InstancedMesh).isInstancedMesh);
    const heights: number[] = [];
    visitVertices([ring as Mesh], (vertex) => void heights.push(Math.abs(planet.terrain.signedDistance(vertex))));
    expect(Math.max(...heights), 'it lies on the ground, up hill and down').toBeLessThan(2);
    expect(slips).toHaveLength(2);
    for (const slip of slips) expect(slip).toBeCloseTo(1.2 * Math.SQRT2, 0);
    pass(6);
    expect(traffic.cargo.map(({ landed }) => landed)).toEqual([true, true]);
  });

  test('the camera goes on with the cargo of the carrier that its shell has burst, and stays outside it', () => {
    const { planet, world, pass, draw, camera } = at;
    const { traffic } = planet;
    const carrier = traffic.entities[1]!;
    vi.spyOn(world.ctx, 'followEnabled').mockReturnValue(true);
    vi.spyOn(world.ctx, 'frameDelta').mockReturnValue(1 / 60);
    carrier.hit(carrier.hp - 1);
    putDown(at, traffic.predict(carrier.id)!.position.addScaledVector(carrier.body.velocity, -4), carrier.pos);
    pass(0.5);
    world.aimAt(carrier.pos.clone().addScaledVector(carrier.body.velocity, 0.5));
    world.fire();
    const distances: number[] = [];
    pass(3, () => {
      draw();
      const { phase, cascade, phaseTime } = world.shotCamera;
      if (cascade && phase === 'cascade' && phaseTime > 0.3)
        distances.push(camera.position.distanceTo(cascade.body.position));
    });
    const { cascade } = world.shotCamera;
    const ball = traffic.cargo.find(({ body }) => body === cascade?.body);
    expect(ball?.sourcePodId, 'the load of the first one still lies about').toBe(carrier.id);
    expect(distances.length).toBeGreaterThan(30);
    expect(Math.min(...distances)).toBeGreaterThan(8);
    pass(9, () => draw() ?? world.shotCamera.phase === 'cascade-impact');
    expect(world.shotCamera.phase, 'it sees the cargo land').toBe('cascade-impact');
  });

  test('in the end nothing is left of carriers, cargo and spills', () => {
    const { traffic, circulation, physics, scene } = at.planet;
    at.pass(46);
    expect(traffic.state().counts).toMatchObject({ moving: 0, ruptured: 2, physicalCargo: 0 });
    const left = traffic.cargo.filter(
      ({ group, body }) => isShown(group, scene) || physics.world.bodies.includes(body),
    );
    expect(left).toEqual([]);
    expect(circulation.spills).toEqual([]);
  });
});
