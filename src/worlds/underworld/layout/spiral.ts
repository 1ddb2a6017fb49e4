import { angleDifference } from '../../../math/scalars';

/** The ramp winds round the cavern on an ellipse; angles are the ellipse's own, from +x towards +z. */
export const SPIRAL = {
  /** Where the ramp leaves the floor, at (0, −radius z), rad. */
  footAngle: -Math.PI / 2,
  decksPerTurn: 32,
  turns: 2,
  /** m */
  breadth: 36,
  /** The climb of one turn under a roof that is high enough, m. */
  fullRise: 80,
  /** A room opens from this deck, and from every `roomStride`-th after it. */
  firstRoomDeck: 4,
  roomStride: 8,
} as const;

/** The angle at which a deck begins; halves give its middle. */
export function deckAngle(deck: number): number {
  return SPIRAL.footAngle + (deck * 2 * Math.PI) / SPIRAL.decksPerTurn;
}

/** The ramp's height at a place, on the turn that is nearest to the reference angle. */
export function spiralY(x: number, z: number, reference: number, rx: number, rz: number, rise: number): number {
  const angle = reference + angleDifference(Math.atan2(z / rz, x / rx), reference);
  return Math.max(0, ((angle - SPIRAL.footAngle) / (2 * Math.PI)) * rise);
}
