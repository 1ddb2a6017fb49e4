import type { WheelInfo } from 'cannon-es';

/** Health 0..1 of the track on the −x side of the hull and of the one on the +x side. */
export type TrackHealth = readonly [number, number];

/** 1 for the wheels at positive x, −1 for the others. */
export function sideOf(wheel: WheelInfo): 1 | -1 {
  return wheel.chassisConnectionPointLocal.x > 0 ? 1 : -1;
}

export function healthOf({ trackHealth }: { readonly trackHealth?: TrackHealth }, wheel: WheelInfo): number {
  return trackHealth?.[sideOf(wheel) > 0 ? 1 : 0] ?? 1;
}
