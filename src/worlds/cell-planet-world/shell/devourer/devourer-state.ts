import { toTriple } from '../../../../math/vectors';
import type { Devourer } from './devourer';
import { LYSOSOME, OPENING, TRAP } from './devourer-figures';

const REPORTED_EVENTS = 32;

/** For inspection; the running game reads the devourer itself. */
export function devourerState(devourer: Devourer) {
  const { id, phase, destroyed, phaseTime, inside, rewarded, centre, home, exit, panels, softBody } = devourer;
  const ids = devourer.colliders().map((descriptor) => descriptor.id);
  return {
    ...{ id, phase, destroyed, phaseTime, inside, rewarded },
    ...TRAP,
    position: toTriple(devourer.position),
    normal: toTriple(centre.normal),
    forward: toTriple(centre.forward),
    wallId: panels[0]!.id,
    exit: {
      id: exit.id,
      hp: exit.hp,
      maxHp: exit.maxHp,
      position: toTriple(exit.ground),
      direction: toTriple(exit.out),
      open: !exit.alive,
      width: OPENING.width,
    },
    lysosomes: devourer.lysosomes.map((part) => ({
      id: part.id,
      hp: part.hp,
      maxHp: part.maxHp,
      alive: part.alive,
      position: toTriple(part.pos),
      ...devourer.lysosomePhase(part),
      radius: LYSOSOME.zoneRadius,
    })),
    panels: panels.map((panel) => panel.state()),
    colliders: { enabled: ids.length, ids },
    events: devourer.events.slice(-REPORTED_EVENTS),
    home: {
      position: toTriple(home.position),
      normal: toTriple(home.normal),
      forward: toTriple(home.forward),
      approach: toTriple(home.approach),
    },
    shell: {
      shape: 'ellipsoid',
      center: toTriple(softBody.shell.getWorldPosition(centre.position.clone())),
      radii: toTriple(softBody.shell.scale),
      up: toTriple(softBody.frame.up),
      right: toTriple(softBody.frame.right),
      forward: toTriple(softBody.frame.forward),
      solid: false,
    },
    danger: devourer.dangerAt(),
  };
}
