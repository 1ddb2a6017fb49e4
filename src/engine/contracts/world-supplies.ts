import type { DrawingKit } from '../../models/kit/mesh-kit';
import type { RoundModels } from '../../models/rounds/round-model';
import type { TankPaint } from '../../models/tanks/tank-paint';
import type { RuntimeJournal } from '../../store/runtime-journal';
import type { EngineHost } from './engine-host';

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
}
