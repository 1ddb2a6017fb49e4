import type { AnimationClip } from 'three';
import { type Armature, SIDES } from '../kit/armature.ts';
import { bake, following, type Motion, type Reading, type Stance, through, wave } from '../kit/clips.ts';
import { FINGERS, sided } from './bat-skeleton.ts';

/** `lift` raises the wings and `sweep` takes them forward, rad; `fold`, `gape` and `kick` run to 1; `rise` is m. */
type Channel = 'lift' | 'sweep' | 'fold' | 'rise' | 'pitch' | 'roll' | 'gape' | 'kick';

/** One beat, from the middle of the downstroke: the game measures the span in the first frame. */
const BEAT: readonly (readonly [number, Stance<Channel>])[] = [
  [0, { gape: 0.3 }],
  [0.17, { lift: -0.55, sweep: 0.22, fold: 0.05, rise: 0.22, pitch: -0.06, gape: 0.55, kick: -0.2 }],
  [0.45, { lift: 0.1, sweep: 0.05, fold: 0.8, rise: 0.2, pitch: 0.02, gape: 0.3, kick: 0.2 }],
  [0.78, { lift: 0.68, sweep: -0.15, fold: 0.15, rise: -0.3, pitch: 0.07, gape: 0.05, kick: 0.3 }],
];

// The beats before and after give the curves their slope at the seam, and the lagging channels their past.
const flying = through<Channel>(
  ...[-1, 0, 1].flatMap((beat) => BEAT.map(([at, stance]) => [beat + at, stance] as const)),
);

const hit = through<Channel>(
  [0, {}],
  [0.15, { lift: 0.55, sweep: 0.4, fold: 0.7, pitch: -0.55, roll: 0.35, gape: 1, kick: 1, rise: 0.2 }],
  [0.45, { lift: -0.3, fold: 0.45, pitch: -0.15, roll: -0.2, gape: 0.8, rise: -0.6 }],
  [0.78, { lift: 0.6, fold: 0.15, rise: -0.45, gape: 0.3 }],
  [1, { gape: 0.3 }],
);

const death = through<Channel>(
  [0, {}],
  [0.1, { lift: 0.75, sweep: -0.3, pitch: -0.8, roll: 0.3, gape: 1.2, kick: 1 }],
  [0.22, { lift: 0.4, sweep: 0.4, fold: 0.8, pitch: -0.6, roll: 0.6, gape: 1, rise: -0.4 }],
  [1, { lift: 0.9, fold: 1, pitch: 0.8, roll: 1.4, rise: -2 }],
);

const attack = (kick: number): Motion<Channel> =>
  following<Channel>((t) => ({
    lift: -0.6 * wave(t),
    pitch: -0.5 * wave(t, 0.5),
    gape: wave(t, 0.5),
    kick: kick * wave(t, 0.5),
  }));

export function batClips(armature: Armature): AnimationClip[] {
  const clip = (name: string, seconds: number, motion: Motion<Channel>): AnimationClip =>
    bake(armature, name, seconds, (share) => pose(armature, motion(share)));
  return [
    clip('Bat_Flying', 0.95, flying),
    clip('Bat_Hit', 0.55, hit),
    clip('Bat_Death', 0.8, death),
    clip('Bat_Attack', 0.6, attack(0)),
    clip('Bat_Attack2', 0.6, attack(1)),
  ];
}

function pose(armature: Armature, read: Reading<Channel>): void {
  const [lift, fold] = [read('lift'), read('fold')];
  armature.move('Body', 0, read('rise'), 0);
  armature.turn('Body', read('pitch'), 0, read('roll'));
  // The prey is below.
  armature.turn('Head', 0.15 - 0.6 * read('pitch') - 0.2 * read('gape'));
  armature.turn('Jaw', 0.55 * read('gape', 0.04));
  armature.turn('Hips', -0.25 * read('kick'));
  armature.turn('Tail', -0.9 * read('rise', 0.15));
  // The air bends the wing against its stroke.
  const drag = read('lift', 0.06) - lift;
  for (const side of SIDES) {
    const turn = (bone: string, pitch: number, yaw = 0, roll = 0): void =>
      armature.turn(sided(bone, side), pitch, yaw, roll, side);
    turn('Ear', -0.3 * read('rise', 0.1) - 0.2 * read('gape'));
    turn('Arm', 0.35 * drag, 0.3 * fold - read('sweep'), lift + 0.2 * fold);
    turn('Forearm', 0, -0.55 * fold, 0.3 * drag - 0.3 * fold);
    turn('Hand', 0, 0.6 * fold, 0.35 * drag - 0.55 * fold);
    FINGERS.forEach((_, finger) => {
      turn(`Finger${finger}`, 0, fold * (0.3 - 0.2 * finger));
      turn(`Tip${finger}`, 0, 0.15 * fold, 0.45 * drag - 0.3 * read('fold', 0.05));
    });
    turn('Thigh', -0.6 * read('kick', 0.05));
    turn('Foot', -0.7 * read('kick', 0.12));
  }
}
