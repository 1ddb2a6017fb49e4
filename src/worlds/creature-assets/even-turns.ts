import {
  type AnimationClip,
  InterpolateLinear,
  Quaternion,
  QuaternionKeyframeTrack,
  QuaternionLinearInterpolant,
  type TypedArray,
} from 'three';

/** It is declared for plain lists, but made for these. */
const slerpFlat = Quaternion.slerpFlat as unknown as (
  ...args: [TypedArray, number, TypedArray, number, TypedArray, number, number]
) => void;

/** Finds evenly spaced keys by a division. three's search hands three numbers on, through the heap, for every bone. */
class EvenTurns extends QuaternionLinearInterpolant {
  override evaluate(time: number): TypedArray {
    const { parameterPositions: times, sampleValues: turns, resultBuffer: result } = this;
    const last = times.length - 1;
    const key = Math.min(last - 1, Math.floor((time / times[last]!) * last));
    if (!(key >= 0 && time >= times[key]! && time < times[key + 1]!)) return super.evaluate(time);
    const share = (time - times[key]!) / (times[key + 1]! - times[key]!);
    slerpFlat(result, 0, turns, 4 * key, turns, 4 * key + 4, share);
    return result;
  }
}

/** The same poses, with a third of the garbage. */
export function readTurnsEvenly({ tracks }: AnimationClip): void {
  for (const track of tracks) {
    if (!(track instanceof QuaternionKeyframeTrack)) continue;
    track.InterpolantFactoryMethodLinear = (result) => new EvenTurns(track.times, track.values, 4, result);
    track.setInterpolation(InterpolateLinear);
  }
}
