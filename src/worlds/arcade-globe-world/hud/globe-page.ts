import type { PanelIds } from '../../../engine/contracts/page-elements';
import type { PageHost } from '../../../engine/contracts/page-host';

type GlobeElementId =
  | 'arcade-globe-style'
  | PanelIds<'arcade-globe-panel', 'title' | 'place' | 'mission' | 'buttons' | 'view' | 'atlas' | 'exit' | 'replay'>
  | PanelIds<'arcade-globe-atlas-panel', 'title' | 'region' | 'unlisted' | 'buttons' | 'in' | 'out' | 'exit'>
  | PanelIds<'arcade-globe-activities', 'title' | 'list' | 'operations' | 'readout' | 'select' | 'count'>
  | `arcade-globe-region-${number}`
  | `arcade-globe-contract-${number}`
  | `arcade-globe-operation-${string}`;

export type GlobePage = PageHost<GlobeElementId>;
