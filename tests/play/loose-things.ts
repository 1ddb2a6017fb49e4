import { type Object3D, Quaternion, Vector3 } from 'three';
import type { GameEntity } from '../../src/engine/contracts/game-entity';

interface LooseThing {
  readonly kind: string;
  readonly body: NonNullable<GameEntity['body']>;
  readonly drawn: Object3D;
}

/** From where it is drawn to its body, m. */
const gapOf = ({ body, drawn }: LooseThing): number => drawn.position.distanceTo(new Vector3().copy(body.position));
/** How a thing is drawn as its body sees it. */
const turnOf = ({ body, drawn }: LooseThing): Quaternion =>
  new Quaternion().copy(body.quaternion).invert().multiply(drawn.quaternion);

/** Throws up whatever lies loose; answers the kinds of all, and of those that are not drawn where they fly. */
export async function throwUp(things: readonly GameEntity[], play: (seconds: number) => unknown) {
  const loose = things.flatMap(({ alive, kind, body, g, m }): LooseThing[] => {
    const drawn = g ?? m;
    return alive && body && body.mass > 0 && drawn ? [{ kind, body, drawn }] : [];
  });
  const before = loose.map((thing) => ({ gap: gapOf(thing), y: thing.drawn.position.y, turn: turnOf(thing) }));
  for (const { body } of loose) {
    body.wakeUp();
    body.velocity.y = 6;
    body.angularVelocity.set(1, 1, 0);
  }
  await play(0.5);
  const strays = loose.filter((thing, index) => {
    const { gap, y, turn } = before[index]!;
    const isAskew = turnOf(thing).angleTo(turn) > 0.1;
    return Math.abs(gapOf(thing) - gap) > 0.3 || thing.drawn.position.y < y + 0.5 || isAskew;
  });
  return { thrown: loose.map(({ kind }) => kind), strays: strays.map(({ kind }) => kind) };
}
