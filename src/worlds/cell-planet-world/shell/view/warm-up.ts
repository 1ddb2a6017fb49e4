import { Mesh, type PerspectiveCamera, SphereGeometry } from 'three';
import type { SceneRenderer } from '../../../../engine/contracts/engine-host';
import { fractureMeshNative } from '../../../../engine/library';
import { fragmentSamples } from '../../surface/fragments/shader-samples';
import type { CellPlanet } from '../build-planet';
import { rehearseOrbits } from '../gunnery/orbital-sight';
import { createShotMarker } from '../gunnery/shot-look';
import { createShellMesh } from '../raiders/shell-look';

/** Behind the loading screen: compiles what will be drawn, and runs what would be slow at its first time. */
export async function warmUp(planet: CellPlanet, renderer: SceneRenderer, camera: PerspectiveCamera): Promise<void> {
  const { ctx, player, drawer, interactables } = planet;
  const { enemies, raiders, activities, fauna, biostructures, pumps, traffic, devourer } = planet;
  const creatures = [...enemies.entities, ...raiders.entities.slice(-2)].map(({ g }) => g);
  const frontier = [activities.kit.root, biostructures.root, ...fauna.sampleModels()];
  const threats = [pumps.root, traffic.root, devourer.root];
  // They are all made of the same.
  const cells = planet.neighbours.slice(0, 1).map(({ group }) => group);
  const models = [player.t.g, ...creatures, ...frontier, ...threats, ...cells, ...interactables.sampleModels()];
  const linking = drawer.warmup(renderer, camera, [
    ctx.supplies.roundModels.buildRoundModel(ctx.ammo(), ctx.roundSkin),
    createShotMarker(),
    createShellMesh(),
    ...fauna.sampleModels(),
    ...fragmentSamples(models),
  ]);
  // The driver links meanwhile.
  planet.fallingCells.rehearse();
  rehearseOrbits(planet);
  // A ball has no seams, and is cut.
  planet.effects.rehearse([player.t.g, new Mesh(new SphereGeometry())]);
  // From then on their seams are known.
  for (const model of models) fractureMeshNative(model, { maxPieces: 1 });
  await linking;
}
