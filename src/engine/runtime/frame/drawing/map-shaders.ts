import type { Camera, Object3D } from 'three';
import type { Environment, SceneRenderer } from '../../../contracts/engine-host';
import type { RunFlags } from '../../../contracts/run-state';
import { takeAllLinks, takeLinks } from '../../../rendering/program-links';
import type { SceneDrawer } from '../../../rendering/scene-drawer';

interface MapShadersParts {
  renderer: SceneRenderer;
  camera: Camera;
  drawer: Pick<SceneDrawer, 'sendAllShaders'>;
  run: RunFlags;
  environment: Environment | undefined;
  /** One of each thing that comes later, such as rounds and fragments. */
  samples(): readonly Object3D[];
}

/**
 * Brings the flat map's shaders in while the menu stands before it: first those that its picture needs, which are on
 * their way since the map began to grow, then those of all that is hidden or comes later.
 */
export class MapShaders {
  private stage: 'picture' | 'shown' | 'rest' | 'complete' = 'picture';

  constructor(private readonly parts: MapShadersParts) {}

  /** Once a frame. False while the picture has to wait. */
  update(): boolean {
    const { renderer, run } = this.parts;
    // The run began in another world, and has only now come to the map.
    if (run.started) this.finish();
    if (this.stage === 'complete') return true;
    if (this.stage === 'shown') this.sendRest();
    else if (takeLinks(renderer)) {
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
    takeAllLinks(this.parts.renderer);
    this.stage = 'complete';
  }

  /** The further worlds shine in the same light, and may be seen before the map. */
  light(): void {
    if (this.stage !== 'picture') return;
    this.parts.environment?.draw();
    this.stage = 'shown';
  }

  private sendRest(): void {
    const { renderer, camera, drawer, samples } = this.parts;
    drawer.sendAllShaders(renderer, camera, samples());
    this.stage = 'rest';
  }
}
