import type { Camera } from 'three';
import type { DrawingKit } from '../../models/kit/mesh-kit';
import type { RoundModels } from '../../models/rounds/round-model';
import type { TankPaint } from '../../models/tanks/tank-paint';
import type { RuntimeJournal } from '../../store/runtime-journal';
import type { EngineHost, SceneRenderer } from './engine-host';

interface ShaderSender {
  sendShaders(renderer: SceneRenderer, camera: Camera, lampsToCome?: number): void;
}

/** What every world is handed of the page and of the model shop, so that none touches the browser itself. */
export interface WorldSupplies
  extends Pick<
    EngineHost,
    'page' | 'events' | 'now' | 'after' | 'viewport' | 'makeCanvas' | 'loadTexture' | 'loadModel' | 'forms'
  > {
  readonly kit: DrawingKit;
  readonly roundModels: RoundModels;
  readonly tankPaint: TankPaint;
  readonly journal: RuntimeJournal;
  /**
   * For a world that is being built: hands the driver the shaders of what it would show now. Its fog, environment and
   * lights must be final, but for so many lamps that are still to come.
   */
  sendShaders(drawer: ShaderSender, lampsToCome?: number): void;
}
