/*
 * Turns short scores of named channels into the demon's animation clips. A motion gives, for a
 * share of the clip from 0 to 1, a reading of channels such as `lean` or `leftUp`; the idles
 * compute theirs from waves, while the others run through stances set at given shares. For each
 * share it is asked for, `bake` calls back, and the pose functions translate the reading into
 * turns of bones and reaches of limbs. The trunk goes first, because the limbs reach from where it
 * has carried them.
 */
import { type AnimationClip, Vector3 } from 'three';
import { type Armature, SIDES, type Side } from '../kit/armature.ts';
import { bake, following, type Motion, type Reading, type Stance, through, wave } from '../kit/clips.ts';
import { CHEST, HEAD, limbsOf, TAIL, WING_FINGERS } from './demon-skeleton.ts';

type HandChannel = `${'left' | 'right'}${'Out' | 'Up' | 'Ahead'}`;
/**
 * `rise`, `ahead` and the hands' channels are ways in the model's units; `lean` (forward), `twist`, `tilt`, `nod` and
 * `tail` are rad. The others run to 1: `bare` opens the ribs, `beat` takes the wings forward, `furl` closes them,
 * `flare` raises them.
 */
type Channel =
  | HandChannel
  | 'rise'
  | 'ahead'
  | 'lean'
  | 'twist'
  | 'tilt'
  | 'nod'
  | 'gape'
  | 'bare'
  | 'shrug'
  | 'clench'
  | 'beat'
  | 'furl'
  | 'flare'
  | 'tail'
  | 'shudder';

const left = (leftOut: number, leftUp: number, leftAhead: number): Stance<Channel> => ({ leftOut, leftUp, leftAhead });
const right = (rightOut: number, rightUp: number, rightAhead: number): Stance<Channel> => ({
  rightOut,
  rightUp,
  rightAhead,
});
/**
 * Positive `out` leads away from the body on both sides, since `poseArm` multiplies it by the
 * side. Spread it after ROARING in a stance, so that it overwrites the six hand channels that come
 * with that.
 */
const hands = (out: number, up: number, ahead: number): Stance<Channel> => ({
  ...left(out, up, ahead),
  ...right(out, up, ahead),
});

/**
 * The half wave is squared so that its end meets its start and the idle loops without a jump.
 * `rise` thus only sinks, by 0.02 at most. `sway` sets the size of the twist, and its sign the
 * side it starts on.
 */
const breathing = (sway: number): Motion<Channel> =>
  following<Channel>((t) => ({
    rise: -0.02 * wave(t, 0.5) ** 2,
    lean: 0.035 * wave(t),
    twist: sway * wave(t),
    shrug: -0.25 * wave(t),
    gape: 0.25 * wave(t, 0.5) ** 2,
    tail: 0.15 * wave(t),
    clench: 0.3 * wave(t),
    ...hands(0, -0.025 * wave(t), 0.02 * wave(t)),
  }));

/**
 * The stance held through the roar. Keys spread it first and then overwrite single channels, so a
 * new value here reaches only the keys that do not name that channel.
 */
const ROARING: Stance<Channel> = {
  rise: -0.04,
  ahead: 0.06,
  lean: -0.24,
  nod: -0.12,
  gape: 1,
  bare: 1,
  shrug: 0.5,
  clench: 0.25,
  beat: -0.35,
  shudder: 1,
  flare: 1,
  ...hands(0.36, 0.66, 0.02),
};

// The heart is open from the first frame on, so the breath before the roar is short and leaves the chest free.
const roar = through<Channel>(
  [0, {}],
  [
    0.1,
    {
      rise: -0.1,
      lean: 0.12,
      nod: 0.08,
      bare: 0.7,
      clench: 1,
      beat: 0.5,
      furl: 0.5,
      tail: -0.2,
      ...hands(-0.1, 0.08, 0.08),
    },
  ],
  [
    0.26,
    {
      ...ROARING,
      rise: 0.03,
      lean: -0.3,
      beat: -0.5,
      tail: 0.3,
      shudder: 0.4,
      flare: 1.15,
      ...hands(0.42, 0.8, -0.06),
    },
  ],
  [0.5, { ...ROARING, twist: 0.07, tail: -0.25 }],
  [0.76, { ...ROARING, twist: -0.06, gape: 0.9, tail: 0.2, clench: 0.5, ...hands(0.3, 0.58, 0.06) }],
  [0.92, { rise: -0.04, lean: 0.04, gape: 0.25, bare: 0.9, beat: 0.15, ...hands(0.04, 0.02, 0) }],
  [1, { gape: 0.1 }],
);

// It serves twice: the fireballs leave at half of it, the marked ground is struck at nine tenths.
const attack = through<Channel>(
  [0, {}],
  [
    0.32,
    {
      rise: -0.03,
      ahead: -0.06,
      lean: -0.16,
      twist: -0.3,
      tilt: -0.08,
      clench: 0.3,
      beat: -0.4,
      tail: 0.3,
      gape: 0.3,
      ...right(0.22, 1.08, -0.5),
      ...left(-0.05, 0.3, 0.25),
    },
  ],
  [
    0.5,
    {
      rise: -0.09,
      ahead: 0.08,
      lean: 0.15,
      twist: 0.28,
      gape: 1,
      clench: -0.7,
      beat: 0.5,
      tail: -0.35,
      ...right(-0.3, 0.78, 0.75),
      ...left(0.15, 0.35, -0.2),
    },
  ],
  [
    0.74,
    {
      rise: 0.04,
      lean: -0.2,
      nod: -0.08,
      gape: 0.5,
      shrug: 1,
      clench: 1,
      beat: -0.5,
      tail: 0.1,
      flare: 0.9,
      ...hands(-0.2, 1.4, 0.02),
    },
  ],
  [0.82, { rise: -0.04, lean: 0.05, gape: 0.8, shrug: 0.6, clench: 1, ...hands(-0.28, 0.95, 0.6) }],
  [
    0.9,
    {
      rise: -0.27,
      ahead: 0.04,
      lean: 0.46,
      nod: 0.1,
      gape: 0.9,
      clench: 1,
      beat: 0.7,
      furl: 0.3,
      flare: -0.4,
      ...hands(-0.3, -0.36, 0.4),
    },
  ],
  [1, { rise: -0.12, lean: 0.18, gape: 0.35, clench: 0.5, beat: 0.25, ...hands(-0.1, -0.1, 0.22) }],
);

// He bursts 0.35 s into 2.2: all that is seen is the first convulsion.
const die = through<Channel>(
  [0, {}],
  [
    0.1,
    {
      rise: 0.05,
      ahead: 0.1,
      lean: -0.45,
      tilt: 0.08,
      nod: -0.7,
      gape: 1.2,
      bare: 1.2,
      shrug: 0.8,
      clench: -1,
      beat: -0.7,
      shudder: 1,
      flare: 1.3,
      ...hands(0.45, 0.85, -0.35),
    },
  ],
  [
    0.2,
    {
      ahead: 0.1,
      lean: -0.5,
      tilt: -0.06,
      nod: -0.8,
      gape: 1.2,
      bare: 1.2,
      clench: 1,
      beat: -0.5,
      shudder: 1,
      flare: 1,
      ...hands(0.4, 0.95, -0.45),
    },
  ],
  [1, { rise: -0.42, lean: 0.7, nod: 0.6, gape: 0.6, bare: 1, beat: 0.8, furl: 1, ...hands(-0.1, -0.65, 0.35) }],
);

export function demonClips(armature: Armature): AnimationClip[] {
  const clip = (name: string, seconds: number, motion: Motion<Channel>): AnimationClip =>
    bake(armature, name, seconds, (share) => {
      const read = motion(share);
      // The wave's count grows with the clip's length, so the shudder trembles equally fast in
      // `spell` (15.6 waves in 2.6 s) and in `die` (13.2 in 2.2 s).
      poseTrunk(armature, read, read('shudder') * wave(share, 6 * seconds));
      for (const side of SIDES) {
        poseArm(armature, read, side);
        poseLeg(armature, read, side);
        poseWing(armature, read, side);
      }
    });
  return [
    clip('idle1', 3, breathing(0.03)),
    clip('idle2', 1.5, breathing(0.1)),
    clip('idle3', 1.5, breathing(-0.1)),
    clip('spell', 2.6, roar),
    clip('attack', 1.6, attack),
    clip('die', 2.2, die),
  ];
}

function poseTrunk(armature: Armature, read: Reading<Channel>, tremor: number): void {
  const [lean, twist, tilt] = [read('lean'), read('twist'), read('tilt')];
  // The hips move back as he leans forward, as a counterweight: at the blow of `attack` that makes
  // 0.04 - 0.2 * 0.46 = -0.052.
  armature.move('pelvis', 0, read('rise'), read('ahead') - 0.2 * lean);
  armature.turn('pelvis', 0.4 * lean, 0.4 * twist, -0.3 * tilt);
  // Pelvis and spine together make up the whole lean, twist and tilt (-0.3 + 1.3 for the tilt).
  // Chest and neck then take back half of the lean: for 0.5 rad that is 0.2 + 0.3 - 0.1 - 0.15 =
  // 0.25 at the base of the head.
  armature.turn('spine', 0.6 * lean + 0.006 * tremor, 0.6 * twist, 1.3 * tilt);
  // Heart and eyes do not turn with their bones, so chest and head travel far but turn little.
  armature.turn(CHEST, -0.2 * lean, -0.15 * twist);
  armature.turn('neck', -0.3 * lean, -0.4 * twist);
  armature.hold(HEAD, read('nod'), 0.15 * twist + 0.012 * tremor);
  armature.turn('jaw', 0.62 * read('gape', 0.015) + 0.025 * tremor);
  for (let link = 0; link < TAIL.length - 1; link++) {
    armature.turn(
      `tail_${link}`,
      -0.3 * read('lean', 0.04 * link) - 0.6 * read('rise', 0.04 * link),
      read('tail', 0.05 * link),
    );
  }
}

function poseArm(armature: Armature, read: Reading<Channel>, side: Side): void {
  const { ribs, shoulder, arm, forearm, hand, fingers } = limbsOf(side);
  const which = side > 0 ? 'left' : 'right';
  const [up, ahead] = [read(`${which}Up`), read(`${which}Ahead`)];
  armature.turn(ribs, 0, 1.45 * read('bare'), 0, side);
  armature.turn(shoulder, 0, -0.25 * ahead, 0.12 * read('shrug') + 0.12 * up, side);
  const target = armature.place(hand).add(new Vector3(side * read(`${which}Out`), up, ahead));
  // The elbow points back while the arm hangs, and out and down when it is raised.
  const raised = Math.min(1, Math.max(0, 1.5 * up));
  // At rest the left elbow is drawn towards (0.37, 0, -0.9); from an `up` of 2/3 on it is (0.77,
  // -0.9, -0.3).
  armature.reach(
    [arm, forearm, hand],
    target,
    new Vector3(side * (0.37 + 0.4 * raised), -0.9 * raised, -0.9 + 0.6 * raised),
  );
  // The first term is the difference between two readings of the same channel, so it bends the
  // wrist only while the hand rises or falls. A negative `flare`, as at the blow, leaves the hand
  // alone.
  armature.turn(hand, 1.2 * (up - read(`${which}Up`, 0.03)) + 0.2 * read('clench') - 0.7 * Math.max(0, read('flare')));
  armature.turn(fingers, 0.8 * read('clench', 0.02));
}

function poseLeg(armature: Armature, read: Reading<Channel>, side: Side): void {
  const { thigh, shin, hock, hoof } = limbsOf(side);
  const ankle = armature.place(hoof);
  // The hock gives way too when he crouches; the hoof never moves.
  const cannon = armature
    .place(hock)
    .sub(ankle)
    .applyAxisAngle(new Vector3(1, 0, 0), 1.6 * read('rise'));
  // `add` changes `cannon` itself, from an offset into the hock's new place, so it is no offset
  // from here on. First thigh and shin bring the hock there, then the hock is aimed back at the
  // ankle, which has stayed put.
  armature.reach([thigh, shin, hock], cannon.add(ankle));
  armature.aim(hock, ankle, ankle);
  armature.hold(hoof, 0);
}

function poseWing(armature: Armature, read: Reading<Channel>, side: Side): void {
  const { wing, wingElbow, wingWrist, wingFinger, wingTip } = limbsOf(side);
  armature.turn(wing, -0.4 * read('lean'), -0.35 * read('beat'), 0.16 * read('flare'), side);
  armature.turn(wingElbow, 0, -0.2 * read('beat', 0.03), 0.2 * read('furl') + 0.12 * read('flare', 0.03), side);
  armature.turn(wingWrist, 0, -0.2 * read('beat', 0.06), -0.2 * read('beat', 0.03), side);
  // A full `furl` turns the first finger by -0.6, the second by -0.44 and the third by -0.28, so
  // the fan folds unevenly; `flare` opens it the other way.
  WING_FINGERS.forEach((_, finger) => {
    armature.turn(
      wingFinger(finger),
      0,
      0,
      (0.3 * read('flare', 0.05) - read('furl', 0.03)) * (0.6 - 0.16 * finger),
      side,
    );
    armature.turn(wingTip(finger), 0, -0.25 * read('beat', 0.09), 0, side);
  });
}
