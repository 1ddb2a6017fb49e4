/*
 * Makes the spider's animation clips by posing the armature and baking the result. A motion turns
 * the share of a clip into channel values; poseBody applies them to the trunk and mouth, then
 * poseLeg places every toe and solves the leg back from it. The body has to come first, because
 * the thighs hang from spine_2. Walk alone adds steps, whose stride must match the ground the game
 * covers.
 */
import { type AnimationClip, Vector3 } from 'three';
import { smoothstep } from '../../../../src/math/scalars.ts';
import { type Armature, SIDES } from '../kit/armature.ts';
import { bake, following, type Motion, type Reading, type Stance, through, wave } from '../kit/clips.ts';
import { LEGS, type Leg, sideName } from './spider-skeleton.ts';

/**
 * `rise`, `ahead` and `sway` move the body, m; `pitch`, `yaw`, `roll` and `tail` are rad. The others run to 1: `threat`
 * lifts the front legs, `spread` stretches all for a leap, `curl` draws them under the body, `shiver` shakes them.
 */
type Channel =
  | 'rise'
  | 'ahead'
  | 'sway'
  | 'pitch'
  | 'yaw'
  | 'roll'
  | 'tail'
  | 'gape'
  | 'palps'
  | 'threat'
  | 'spread'
  | 'curl'
  | 'shiver';

/** m of ground for one cycle: the game's walking speeds and cycle times count on it. */
const STRIDE = 2.6;
/** Share of a cycle that a foot stands. */
const DUTY = 0.56;
const STEP_HEIGHT = 0.75; // m

/** How far each pair's toe moves from its place, for the left side. */
// biome-ignore format: a row for each gesture
const GESTURES = {
  threat: [[0.3, 6.6, -1.2], [0.2, 4.2, -0.1], [0, 0, 0], [0, 0, 0]],
  spread: [[0.9, 3.2, 0.7], [1.1, 2, 0.9], [1, 0.7, -0.7], [-0.5, 0, -1.3]],
  curl: [[-1.9, 0.9, -3.6], [-4.4, 0.7, -1.9], [-4.6, 0.8, 1.3], [-3.3, 0.6, 3.9]],
} as const;

/**
 * The crouch that ends the bite and starts the jump. Both use this one stance, so the clips join
 * without a jerk.
 */
const COILED: Stance<Channel> = { rise: -0.7, ahead: -0.55, pitch: -0.06, tail: 0.2, gape: 0.6, palps: 0.4 };
/**
 * Front legs up and body tilted back. Channels may pass 1: the bite overshoots to a threat of 1.08
 * before it settles here.
 */
const REARED: Stance<Channel> = {
  rise: 0.75,
  ahead: -0.6,
  pitch: -0.62,
  tail: 0.5,
  gape: 1,
  palps: 1,
  threat: 1,
  shiver: 1,
};
/**
 * The flight pose that ends the jump and starts the landing; change it here and both clips still
 * meet.
 */
const POUNCING: Stance<Channel> = {
  rise: 0.3,
  ahead: 0.3,
  pitch: 0.1,
  tail: 0.25,
  gape: 1,
  palps: 0.8,
  threat: 0.3,
  spread: 0.15,
};

/**
 * The sway wave is shifted by a quarter, so its value at 0 is taken off to start the clip with the
 * body in its place. The cube leaves the jaws nearly shut but for short snaps: a wave of 0.5 opens
 * them by 0.04, a full one by 0.3.
 */
const idle = following<Channel>((t) => ({
  rise: 0.09 * wave(t),
  sway: 0.07 * wave(t, 1, 0.25) - 0.07 * wave(0, 1, 0.25),
  tail: 0.04 * wave(t, 2),
  gape: 0.3 * Math.max(0, wave(t, 2)) ** 3,
  palps: 0.25 * wave(t, 3) * wave(t),
}));

const walk = following<Channel>((t) => ({
  rise: -0.12 + 0.07 * wave(t, 2),
  sway: 0.06 * wave(t),
  pitch: 0.04,
  yaw: 0.035 * wave(t, 1, 0.25),
  roll: 0.025 * wave(t),
  tail: 0.04 * wave(t, 2, 0.2),
  gape: 0.25,
  palps: 0.3 + 0.2 * wave(t),
}));

const bite = through<Channel>(
  [0, {}],
  [0.1, { rise: -0.35, pitch: 0.1, tail: -0.1 }],
  [0.3, { ...REARED, pitch: -0.7, threat: 1.08, shiver: 0 }],
  [0.42, REARED],
  [0.72, { ...REARED, rise: 0.85, pitch: -0.68, gape: 1.15 }],
  [0.86, { ...COILED, rise: -0.5, pitch: 0.05 }],
  [1, COILED],
);

const jump = through<Channel>(
  [0, COILED],
  [0.2, { rise: 0.6, ahead: 0.5, pitch: -0.32, tail: -0.15, gape: 0.8, spread: 1 }],
  [0.65, { rise: 0.4, ahead: 0.4, pitch: -0.1, tail: 0.1, gape: 1.15, palps: 1, spread: 1, threat: 0.25 }],
  [1, POUNCING],
);

/**
 * A negative gape turns the jaws the other way from opening, so the impact clenches them.
 */
const landing = through<Channel>(
  [0, POUNCING],
  [0.1, { rise: -0.8, ahead: 0.7, pitch: 0.2, tail: 0.3, gape: -0.3 }],
  [0.22, { rise: -0.9, ahead: 0.6, pitch: 0.12, tail: -0.25, gape: -0.2, roll: 0.05 }],
  [0.45, { rise: -0.55, ahead: 0.2, pitch: 0.1, tail: 0.05, yaw: 0.1, gape: 0.3, roll: -0.04 }],
  [0.62, { rise: -0.3, yaw: -0.07, gape: 0.1 }],
  [0.82, { rise: 0.08, pitch: -0.03 }],
  [1, {}],
);

const hit = through<Channel>(
  [0, {}],
  [0.14, { ahead: -0.85, rise: 0.15, pitch: -0.28, roll: 0.16, yaw: 0.12, tail: 0.35, gape: 1, palps: 1, threat: 0.3 }],
  [0.45, { ahead: -0.4, rise: -0.5, pitch: 0.08, roll: -0.08, tail: -0.15, gape: 0.5 }],
  [1, {}],
);

/**
 * The body tips to `roll`, is thrown over to the opposite side and ends on `roll` again while the
 * legs curl up. The sign thus picks the side it falls to.
 */
const death = (roll: number): Motion<Channel> =>
  through<Channel>(
    [0, {}],
    [0.09, { rise: 0.7, ahead: -0.5, pitch: -0.5, roll, tail: 0.7, gape: 1.2, palps: 1, threat: 0.8, shiver: 1 }],
    [0.2, { rise: 0.3, pitch: -0.3, roll: -roll, tail: 0.4, gape: 1, curl: 0.45, threat: 0.3, shiver: 1 }],
    [1, { rise: -0.8, roll, tail: -0.2, curl: 1 }],
  );

const eating = following<Channel>((t) => ({
  rise: -0.5,
  pitch: 0.22,
  gape: 0.4 + 0.4 * wave(t, 2),
  palps: 0.4 * wave(t),
}));

export function spiderClips(armature: Armature): AnimationClip[] {
  const clip = (name: string, seconds: number, motion: Motion<Channel>, step?: typeof stepOf): AnimationClip =>
    bake(armature, name, seconds, (share) => {
      const read = motion(share);
      poseBody(armature, read);
      // Without `step` this passes undefined, and poseLeg falls back to a zero vector: the toes
      // stay at their places but for the gestures.
      for (const leg of LEGS) poseLeg(armature, leg, read, share, step?.(leg, share));
    });
  // Names are what the game asks for, not what the motions are called: `Attack` plays the landing
  // that follows `Jump`.
  return [
    clip('Idle', 3, idle),
    clip('Walk', 1.2, walk, stepOf),
    clip('Bite', 1.8, bite),
    clip('Jump', 0.65, jump),
    clip('Attack', 1.3, landing),
    clip('Hit', 0.6, hit),
    clip('Death', 0.9, death(0.2)),
    clip('Death 2', 0.9, death(-0.3)),
    clip('Eating', 0.8, eating),
  ];
}

function poseBody(armature: Armature, read: Reading<Channel>): void {
  armature.move('spine_2', read('sway'), read('rise'), read('ahead'));
  armature.turn('spine_2', read('pitch'), read('yaw'), read('roll'));
  // The eyes stay on the prey.
  armature.turn('head', -0.7 * read('pitch'), -0.6 * read('yaw'));
  // The abdomen hangs from the spine and turns against it by more than the yaw: a steady yaw of
  // 0.1 gives -0.18 here, so it swings out 0.08 to the other side.
  armature.turn('abdomen', read('tail', 0.04), -1.8 * read('yaw', 0.1));
  for (const side of SIDES) {
    const name = sideName(side);
    // The right palp is read at 0.04 instead of 0, so the two do not move in lockstep.
    const [gape, palps] = [read('gape'), read('palps', side > 0 ? 0 : 0.04)];
    armature.turn(`jaw_${name}`, -0.1 * gape, 0.3 * gape, 0.45 * gape, side);
    armature.turn(`fang_${name}`, -0.3 * read('gape', 0.03), 0, 0.1 * gape, side);
    armature.turn(`palp_1_${name}`, -0.5 * palps, 0.35 * palps, 0, side);
    armature.turn(`palp_2_${name}`, -0.4 * palps);
  }
}

/** Two sets of four legs take turns, each rippling from back to front. */
function stepOf({ pair, side }: Leg, share: number): Vector3 {
  // Left 0, right 1, left 2 and right 3 form one set, the rest are half a cycle off. The 0.035 for
  // each pair puts the rear legs ahead: at share 0, right 1 is at 0.035 and left 1 at 0.535.
  const phase = (share + ((pair + (side > 0 ? 0 : 1)) % 2) / 2 + 0.035 * pair) % 1;
  const travel = STRIDE * DUTY;
  // On the ground the foot goes back at STRIDE per cycle, just as fast as the body advances, so it
  // does not slide. It runs from 0.728 to -0.728.
  if (phase < DUTY) return new Vector3(0, 0, travel / 2 - STRIDE * phase);
  const swing = (phase - DUTY) / (1 - DUTY);
  // Zero at both ends of the swing, so the foot leaves and meets the ground without a jump. The
  // power below 1 broadens the arc; the front pair rises to 1.125 m.
  const height = STEP_HEIGHT * (pair === 0 ? 1.5 : 1) * Math.sin(Math.PI * swing) ** 0.8;
  return new Vector3(0, height, travel * (smoothstep(swing) - 0.5));
}

function poseLeg(armature: Armature, leg: Leg, read: Reading<Channel>, share: number, step = new Vector3()): void {
  const { pair, side, bones, joints } = leg;
  // A copy, as the gestures are added to it while the bare step is still needed for the tilt of
  // the tip.
  const shift = step.clone();
  for (const gesture of ['threat', 'spread', 'curl'] as const) {
    const [x, y, z] = GESTURES[gesture][pair]!;
    // The gestures are offsets and add up by weight. Their table is for the left side, so x
    // changes sign on the right.
    shift.addScaledVector(new Vector3(side * x, y, z), read(gesture, side > 0 ? 0 : 0.02));
  }
  const raised = pair < 2 ? read('threat') : 0;
  // Scaled by `raised`, so standing legs do not tremble and shiver does nothing without threat.
  // The phase differs from leg to leg.
  shift.y += 0.22 * raised * read('shiver') * wave(share, 7, 0.3 * pair + 0.25 * side);
  const toe = joints[3].clone().add(shift);
  // A lifted tip swings out like a sickle, a dying one folds in.
  const tip = joints[3].clone().sub(joints[2]);
  // A level axis square to the tip; a positive angle swings the toe end outwards and up. The tip
  // must lean off the vertical at rest, or there is no axis.
  const hinge = new Vector3(-tip.z, 0, tip.x).normalize();
  tip.applyAxisAngle(hinge, 0.7 * raised + 0.5 * read('spread') - 1.2 * read('curl') - 0.15 * step.y);
  tip.z += 0.25 * step.z;
  // The shift in z has changed the length. The bone is rigid, so without this the toe would miss
  // its place.
  tip.setLength(joints[3].distanceTo(joints[2]));
  const ankle = toe.clone().sub(tip);
  // The knee points up; on a raised leg it is also drawn outwards and back.
  const pole = new Vector3(0.3 * side * raised, 1, -0.8 * raised);
  // Thigh and shin bring the ankle into place first, since the tip bone hangs from the shin and
  // can be aimed at the toe only after that.
  armature.reach(bones, ankle, pole);
  armature.aim(bones[2], joints[3], toe);
}
