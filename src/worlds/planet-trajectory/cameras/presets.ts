export interface ShotFraming {
  readonly id: 'rear' | 'side' | 'near';
  /** Behind and above the shell, m. */
  readonly distance: number;
  readonly height: number;
  /** Sideways, as a share of the distance. */
  readonly side: number;
  /** Degrees. */
  readonly fov: number;
}

export const SHOT_CAMERA_PRESETS: readonly ShotFraming[] = [
  { id: 'rear', distance: 18, height: 4.8, side: 0.22, fov: 46 },
  { id: 'side', distance: 19, height: 6.3, side: 0.78, fov: 48 },
  { id: 'near', distance: 7.4, height: 2.2, side: 0.12, fov: 43 },
];

export type AtlasPresetId = 'route' | 'north' | 'south' | 'east' | 'west' | 'far';

/** Angles in rad. */
export const ATLAS_PRESETS: Readonly<Record<AtlasPresetId, { name: string; yaw: number; latitude: number }>> = {
  route: { name: 'Маршрут', yaw: 0.34, latitude: 0.3 },
  north: { name: 'Север', yaw: 0.35, latitude: 1.24 },
  south: { name: 'Юг', yaw: -0.32, latitude: -1.24 },
  east: { name: 'Восток', yaw: Math.PI / 2, latitude: 0.22 },
  west: { name: 'Запад', yaw: -Math.PI / 2, latitude: 0.22 },
  far: { name: 'Обратная сторона', yaw: Math.PI, latitude: 0.22 },
};

export function isAtlasPreset(id: unknown): id is AtlasPresetId {
  return typeof id === 'string' && Object.hasOwn(ATLAS_PRESETS, id);
}
