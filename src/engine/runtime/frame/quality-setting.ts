import type { QualityLevel } from '../../../catalogues/ids';

/** The graphics level, read wherever it counts. */
export interface QualitySetting {
  level: QualityLevel;
}
