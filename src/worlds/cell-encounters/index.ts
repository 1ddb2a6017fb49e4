/** The rules that the creatures of both cell worlds share. None of them knows the shape of the ground. */
export { CAPTURE, CaptureClock } from './capture';
export { INJECTION_DAMAGE, stepDrillerCycle, WHOLE_DNA } from './driller-cycle';
export { HitMeshes } from './hit-meshes';
export { HEAVY_HIT, type Impact, ImpactQueue, impactDamage } from './impact-queue';
export { poseOfPhase, warningProgress } from './phase-pose';
export { runSubSteps } from './sub-steps';
export { TIMINGS } from './timings';
