/**
 * What the player's tank can do, on a plane and on a sphere. Forces are in N for each of four wheels of a tank of the
 * usual mass; they grow with the mass, so that all tanks drive alike.
 */
export const DRIVE = {
  /** kg */
  usualMass: 5500,
  push: 8000,
  turnPush: 9500,
  brake: { flat: 12000, sphere: 15000 },
  /** Without any input. */
  idleBrake: 8000,
  /** Steering follows the hands within this time, s. */
  steerTime: 0.08,
  /** The turn: rad/s on the spot, the share lost for each m/s, and how hard (at most) the tracks work for the wanted rate. */
  yaw: { rate: 1.4, lossWithSpeed: 0.11, gain: 8, hardest: 1.3 },
  /** Push along and across the tracks that their load allows. With one track gone the tank slides round the other. */
  grip: {
    flat: { along: 1.1, across: 0.65, acrossBroken: 0.045 },
    sphere: { along: 1.12, across: 0.72 },
  },
} as const;
