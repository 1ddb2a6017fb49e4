import { BackSide, Mesh, MeshBasicMaterial, type Object3D } from 'three';
import { takeAllLinks, takeLinks } from '../../../rendering/program-links';
import { STRUCTURE_GEOMETRIES, structureMaterial } from '../../../structures/model/structure-geometry';
import { looseIce } from '../../../structures/set-pieces/gate/ice-form';
import type { FlatGame } from '../../start/flat-game';
import { dressMap } from './dress-map';

/**
 * Brings the flat map's shaders in while the menu stands before it: first those that its picture needs, which are on
 * their way since the map began to grow, then those of all that is hidden or comes later. The map is dressed while the
 * first are awaited.
 */
export class MapShaders {
  private stage: 'built' | 'undressed' | 'picture' | 'shown' | 'rest' | 'complete' = 'built';

  constructor(private readonly game: FlatGame) {
    const { host, layers } = game;
    host.events.addEventListener('korvant:resume', () => (layers.isAt('surface') ? this.finish() : this.light()));
  }

  /** Once a frame. False while the picture has to wait. */
  update(): boolean {
    const { stage, run } = this.game;
    // The run began in another world, and has only now come to the map.
    if (run.started) this.finish();
    if (this.stage === 'complete') return true;
    if (this.stage === 'built') {
      // The menu must show first that the game is ready.
      this.stage = 'undressed';
      return false;
    }
    this.dress();
    if (this.stage === 'shown') this.sendRest();
    else if (takeLinks(stage.renderer)) {
      if (this.stage === 'picture') this.light();
      else this.stage = 'complete';
    }
    return this.stage !== 'picture';
  }

  /** Before the player drives: nothing may be left to link then. */
  finish(): void {
    if (this.stage === 'complete') return;
    this.light();
    if (this.stage === 'shown') this.sendRest();
    takeAllLinks(this.game.stage.renderer);
    this.stage = 'complete';
  }

  /** The further worlds shine in the same light, and may be seen before the map. */
  light(): void {
    this.dress();
    if (this.stage !== 'picture') return;
    this.game.stage.environment?.draw();
    this.stage = 'shown';
  }

  private dress(): void {
    if (this.stage !== 'built' && this.stage !== 'undressed') return;
    dressMap(this.game);
    this.stage = 'picture';
  }

  private sendRest(): void {
    const { stage, drawer } = this.game;
    drawer.sendAllShaders(stage.renderer, stage.camera, samplesOfLaterThings(this.game));
    this.stage = 'rest';
  }
}

function samplesOfLaterThings({ roundModels, loadout, burntWrecks, gate }: FlatGame): Object3D[] {
  // A rocket has every kind of a round's materials; enemies fire plain rounds.
  const rounds = [loadout.roundSkin, 'factory'].map((skin) => roundModels.buildRoundModel('rocket', skin));
  // Walls, leaves and ice stand in batches; the first piece that flies alone needs another shader.
  const pieces = [structureMaterial(0xffffff, false, 'bricks'), structureMaterial(0xffffff, true)].map(
    (material) => new Mesh(STRUCTURE_GEOMETRIES.box, material),
  );
  // Joins the scene only while the camera is under water.
  const murk = new Mesh(STRUCTURE_GEOMETRIES.box, new MeshBasicMaterial({ side: BackSide }));
  return [...rounds, ...pieces, murk, burntWrecks.sample, ...(gate ? [looseIce()] : [])];
}
