/**
 * Hex RGB colours shared by the vehicle code, fixed as literals.
 */
export const VehicleColours = {
  dark: 0x384a4b,
  tyre: 0x252d2b,
  glass: 0x47707e,
} as const;
