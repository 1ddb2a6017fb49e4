import type { PanelIds } from '../../../../engine/contracts/page-elements';
import type { PageHost } from '../../../../engine/contracts/page-host';

export type ReceptorAction = 'suppress' | 'repair' | 'harvest';

export type PlanetElementId =
  | 'cell-planet-style'
  | 'cell-planet-laser'
  | 'planet-activity-marker'
  | 'planet-activity-action'
  | 'planet-atlas-toggle'
  | 'planet-atlas-region'
  | PanelIds<'cell-planet-panel', 'heading' | 'terrain' | 'orbit' | 'encounter' | 'hint' | 'buttons' | 'charge'>
  | `cell-planet-${'sight' | 'camera' | ReceptorAction}`
  | PanelIds<'planet-atlas-panel', 'title' | 'size' | 'presets' | 'label' | 'actions' | 'hint'>
  | `planet-atlas-${'in' | 'out' | 'auto' | 'exit'}`
  | `planet-atlas-${'preset' | 'region'}-${string}`;

export type PlanetPage = PageHost<PlanetElementId>;
