export type PlayMode = 'campaign' | 'operations' | 'tasks' | 'sandbox' | 'contracts';

export type MapId = 'classic' | 'wide' | 'arcade-globe';

export type TankClassId = 'scout' | 'worker' | 'bunker';

export type AmmoId =
  | 'ap'
  | 'dart'
  | 'lob'
  | 'buck'
  | 'he'
  | 'rocket'
  | 'petal'
  | 'cluster'
  | 'clusterlet'
  | 'pear'
  | 'needle'
  | 'breach'
  | 'incendiary';

/** Paints that change only the look. */
export type PaintId = 'army' | 'graphite' | 'desert' | 'arctic' | 'rescue' | 'racing' | 'navy';

/** Animal patterns: they change how a tank behaves, and enemies wear them. */
export type PatternId =
  | 'zebra'
  | 'giraffe'
  | 'leopard'
  | 'turtle'
  | 'parrot'
  | 'tiger'
  | 'panda'
  | 'bee'
  | 'orca'
  | 'salamander'
  | 'chameleon'
  | 'flamingo';

export type SkinId = PaintId | PatternId;

export type RoundSkinId = 'factory' | 'porcelain' | 'graffiti' | 'shark' | 'cat' | 'oni';

export type OperationId =
  'launch' | 'freight' | 'fishing' | 'coop' | 'descent' | 'cave-light' | 'cell-stranger' | 'cell-orbit';

/** 0 low, 1 medium, 2 high. */
export type QualityLevel = 0 | 1 | 2;
