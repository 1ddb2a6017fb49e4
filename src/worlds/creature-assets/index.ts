export { preloadUnderworldActors } from './actor-models';
export { CreatureRig } from './creature-rig';
export type { FlightEnvelope } from './flight-envelope';
export type { SkinContact } from './skin-picker';
