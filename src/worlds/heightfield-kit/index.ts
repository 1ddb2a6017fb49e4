/**
 * The tank on a height field: the parts that the cell world and the underworld share. Each world puts them together
 * and steps them in its own order; explosions, texts and the minimap are its own.
 */
export { beltClearances } from './belt-report';
export { EventRing, type WorldEvent } from './event-ring';
export { FieldWorld } from './field-world';
export { fieldFires } from './fires';
export { Flashes, type FlashLook } from './flashes';
export { Fragments } from './fragments';
export { heightfieldGun } from './gun';
export type { Explode, RoundRules } from './round';
export { Rounds } from './rounds';
export { TankCamera } from './tank-camera';
