/** Limits of a device class. The spherical worlds size their physics and budgets from it. */
export interface DevicePerformanceProfile {
  readonly mobile: boolean;
  /** Element sizes in m of the terrain's collision patches: far from the tank, the coarsest, and near it. */
  readonly terrainStep: number;
  readonly terrainMaxStep: number;
  readonly vehicleTerrainStep: number;
  /** s */
  readonly fixedDt: number;
  /** Fragments with a body, and fragments that are only drawn. */
  readonly nativeBodies: number;
  readonly nativeVisuals: number;
  /** How many props have colliders at once, and within how many metres. */
  readonly propBodies: number;
  readonly propRadius: number;
  /** Frames per second on the spherical worlds. */
  readonly renderFps: number;
  readonly pixelRatio: number;
}

const desktop: DevicePerformanceProfile = Object.freeze({
  mobile: false,
  terrainStep: 3,
  terrainMaxStep: 6,
  vehicleTerrainStep: 1.5,
  fixedDt: 1 / 60,
  nativeBodies: 18,
  nativeVisuals: 70,
  propBodies: 96,
  propRadius: 105,
  renderFps: 60,
  pixelRatio: 1.9,
});

const mobile: DevicePerformanceProfile = Object.freeze({
  mobile: true,
  terrainStep: 6,
  terrainMaxStep: 6,
  vehicleTerrainStep: 3,
  fixedDt: 1 / 60,
  nativeBodies: 6,
  nativeVisuals: 36,
  propBodies: 40,
  propRadius: 75,
  renderFps: 30,
  pixelRatio: 1.25,
});

export function performanceProfileFor(isMobile = false): DevicePerformanceProfile {
  return isMobile ? mobile : desktop;
}
