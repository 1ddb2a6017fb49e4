import type { Camera, Object3D } from 'three';
import type { SceneRenderer } from '../../../contracts/engine-host';
import { takeAllLinks, takeLinks } from '../../../rendering/program-links';
import type { SceneDrawer } from '../../../rendering/scene-drawer';

interface MapShadersParts {
  renderer: SceneRenderer;
  camera: Camera;
  drawer: Pick<SceneDrawer, 'warmup'>;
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
    const { renderer } = this.parts;
    if (this.stage === 'complete') return true;
    if (this.stage === 'shown') this.sendRest();
    else if (takeLinks(renderer)) this.stage = this.stage === 'picture' ? 'shown' : 'complete';
    return this.stage !== 'picture';
  }

  /** Nothing may be left to link once the player drives. Whoever loads another world now waits there for the rest. */
  finish(isDriving: boolean): void {
    if (this.stage === 'complete') return;
    if (this.stage !== 'rest') this.sendRest();
    if (isDriving) takeAllLinks(this.parts.renderer);
    this.stage = 'complete';
  }

  private sendRest(): void {
    const { renderer, camera, drawer, samples } = this.parts;
    drawer.warmup(renderer, camera, samples());
    this.stage = 'rest';
  }
}
