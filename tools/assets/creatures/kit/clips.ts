import { AnimationClip, type KeyframeTrack, Quaternion, QuaternionKeyframeTrack, VectorKeyframeTrack } from 'three';
import { clamp } from '../../../../src/math/scalars.ts';
import type { Armature } from './armature.ts';

const KEYS_A_SECOND = 30;
/** A bone that never strays farther from its rest gets no track. */
const STILL = 1e-5;

/** Bakes a function of the clip's share, 0..1, that poses the armature from its rest. */
export function bake(armature: Armature, name: string, seconds: number, pose: (share: number) => void): AnimationClip {
  const steps = Math.ceil(seconds * KEYS_A_SECOND);
  const times = Array.from({ length: steps + 1 }, (_, step) => (seconds * step) / steps);
  const keys = armature.bones.map(() => ({ turns: [] as number[], places: [] as number[], last: new Quaternion() }));
  for (const time of times) {
    armature.rest();
    pose(time / seconds);
    armature.bones.forEach(({ quaternion, position }, index) => {
      const { turns, places, last } = keys[index]!;
      const sign = quaternion.normalize().dot(last) < 0 ? -1 : 1;
      turns.push(...last.fromArray(quaternion.toArray().map((part) => sign * part)).toArray());
      places.push(...position.toArray());
    });
  }
  armature.rest();
  const tracks: KeyframeTrack[] = [];
  const strays = (values: number[], rest: number[]): boolean =>
    values.some((value, at) => Math.abs(value - rest[at % rest.length]!) > STILL);
  armature.bones.forEach((bone, index) => {
    const { turns, places } = keys[index]!;
    if (strays(turns, [0, 0, 0, 1])) tracks.push(new QuaternionKeyframeTrack(`${bone.name}.quaternion`, times, turns));
    if (strays(places, bone.position.toArray())) {
      tracks.push(new VectorKeyframeTrack(`${bone.name}.position`, times, places));
    }
  });
  return new AnimationClip(name, seconds, tracks);
}

/** A pose as a few named numbers, all 0 at rest. */
export type Stance<Channel extends string> = Partial<Record<Channel, number>>;
/** Reads a channel; with a lag, as it was that share of the clip ago, for whatever trails behind. */
export type Reading<Channel extends string> = (channel: Channel, lag?: number) => number;
export type Motion<Channel extends string> = (share: number) => Reading<Channel>;

/** Moves through the stances, each at its share of the clip, and eases wherever a channel turns round. */
export function through<Channel extends string>(...keys: (readonly [number, Stance<Channel>])[]): Motion<Channel> {
  return (share) =>
    (channel, lag = 0) => {
      const time = (key: number): number => keys[key]![0];
      const value = (key: number): number => keys[key]![1][channel] ?? 0;
      const rise = (key: number): number => (value(key + 1) - value(key)) / (time(key + 1) - time(key));
      const slope = (key: number): number => {
        if (key === 0 || key === keys.length - 1 || rise(key - 1) * rise(key) <= 0) return 0;
        return 2 / (1 / rise(key - 1) + 1 / rise(key));
      };
      const at = clamp(share - lag, time(0), time(keys.length - 1));
      let key = 0;
      while (time(key + 1) < at) key++;
      const span = time(key + 1) - time(key);
      const t = (at - time(key)) / span;
      const eased = value(key) + (value(key + 1) - value(key)) * t * t * (3 - 2 * t);
      return eased + span * t * (1 - t) * (slope(key) * (1 - t) - slope(key + 1) * t);
    };
}

/** A motion from a formula. */
export function following<Channel extends string>(stanceAt: (share: number) => Stance<Channel>): Motion<Channel> {
  return (share) =>
    (channel, lag = 0) =>
      stanceAt(share - lag)[channel] ?? 0;
}

/** A sine with so many turns in a clip. */
export function wave(share: number, turns = 1, delay = 0): number {
  return Math.sin(2 * Math.PI * (turns * share - delay));
}
