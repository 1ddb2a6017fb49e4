import { Body } from 'cannon-es';
import { toTriple } from '../../math/vectors';
import { Boulder } from '../flat-world/scenery/boulder';
import type { NatureProp } from '../flat-world/scenery/nature-prop';
import { NATURE_PROP_TYPES } from '../flat-world/scenery/nature-prop-types';
import type { Tree } from '../flat-world/scenery/tree';
import { TREE_SPECIES } from '../flat-world/scenery/tree-species';
import type { FlatGame } from '../runtime/start/flat-game';

/** Trees stand so deep in the ground, and may stray from that by so much, m. */
const SUNK = 0.3;
const LOOSE = 0.05;

/** What grows and lies about on the flat map. */
export function natureMembers(game: FlatGame) {
  const { registry, terrain, physics } = game;
  const ofKind = <T>(kind: string): T[] => registry.entities.filter((entity) => entity.kind === kind) as T[];
  const trees = () => ofKind<Tree>('tree');
  const props = () => ofKind<NatureProp>('nature-prop');
  return {
    nature: () => ({
      species: TREE_SPECIES,
      types: NATURE_PROP_TYPES,
      trees: trees().map(({ species, pos, g, alive, falling, hp, h }) => ({
        species,
        position: toTriple(pos),
        base: toTriple(g.position),
        alive,
        falling,
        hp,
        height: h,
      })),
      props: props().map((prop) => prop.snapshot()),
      forest: game.trees.state(),
      scatter: game.props.state(),
    }),

    /** Standing trees that hang over their ground or drown in it. */
    treeGround: () =>
      trees()
        .filter(({ alive, falling }) => alive && !falling)
        .map(({ g: { position } }) => ({
          position: toTriple(position),
          delta: position.y + SUNK - terrain.terrainHeight(position.x, position.z),
        }))
        .filter(({ delta }) => Math.abs(delta) > LOOSE),

    boulders: () => ({
      large: registry.entities.flatMap((entity) => (entity instanceof Boulder ? [entity.snapshot()] : [])),
      small: props()
        .filter(({ propType }) => propType === 'boulder')
        .map((prop) => ({ ...prop.snapshot(), velocity: toTriple(prop.body.velocity), mass: prop.body.mass })),
      active: [...physics.boulders].filter(({ sleepState }) => sleepState !== Body.SLEEPING).length,
      total: physics.boulders.size,
    }),
  };
}
