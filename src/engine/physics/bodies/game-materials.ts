/*
 * Registers how rolling stones and loose masonry rub and bounce, and returns both materials for
 * bodies to carry.
 */
import { ContactMaterial, Material, type World } from 'cannon-es';

export function addGameMaterials(world: World) {
  const stone = new Material('rolling-stone');
  const masonry = new Material('loose-masonry');
  const ground = world.defaultMaterial;
  // Friction, then restitution; stone against masonry has no entry of its own.
  const pairs: [Material, Material, number, number][] = [
    [stone, ground, 0.35, 0.04],
    [stone, stone, 0.3, 0.04],
    [masonry, ground, 0.08, 0.02],
    [masonry, masonry, 0.08, 0.02],
  ];
  for (const [a, b, friction, restitution] of pairs) {
    world.addContactMaterial(new ContactMaterial(a, b, { friction, restitution }));
  }
  return { stone, masonry };
}
