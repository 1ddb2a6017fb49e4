/*
 * Assembles the driller's meshes and bends them to the pose weights. The constructor puts capsid,
 * sheath and tail rings into `head`, which sinks and tilts as one, leaves base plate, injector and
 * legs directly in `puppet`, and ends with the rest pose. From then on the base class's `pose`
 * calls `shape`, which works out its values from the weights and never from the previous pose. The
 * pads are the exception: `ground` moves them, and `shape` merely stretches the lower legs to
 * wherever they stand.
 */
import {
  Color,
  ConeGeometry,
  EdgesGeometry,
  Group,
  IcosahedronGeometry,
  LineBasicMaterial,
  LineSegments,
  type Mesh,
  TorusGeometry,
  Vector3,
} from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import { toTriple } from '../../../math/vectors';
import { listOf } from '../meshes';
import type { AttackWeights } from './attack-pose';
import { CellCreatureRig } from './creature-rig';
import {
  addBlob,
  addRigMesh,
  addRing,
  letRoundsPass,
  placeLimb,
  RIG_GEOMETRIES,
  rigMaterial,
  shareAmongRigs,
  weakPointMaterial,
} from './rig-meshes';
import { lowestPointY, supportGap } from './support-gap';

interface Leg {
  readonly hip: Vector3;
  /**
   * The knee before any crouch; `shape` reads it and writes the result to `knee`.
   */
  readonly restKnee: Vector3;
  /**
   * Kept between poses because `ground` needs it to lay the lower leg again without a call of
   * `shape`.
   */
  readonly knee: Vector3;
  readonly upper: Mesh;
  readonly lower: Mesh;
  /** Its position is the leg's foot. */
  readonly pad: Mesh;
}

const CAPSID_AT_REST = new Color(0xe66e69);
const CAPSID_READY = new Color(0xffbd79);
const UPPER_LEG_RADIUS = 0.065;
const LOWER_LEG_RADIUS = 0.045;
/** m between a planted pad and the ground. */
const PAD_CLEARANCE = 0.02;
const FLAT = Math.PI / 2;

/** Drillers come three at a time, and no pose changes these. */
const COMMON = shareAmongRigs({
  limb: rigMaterial(0xffbaa2, { roughness: 0.35 }),
  dark: rigMaterial(0x542c43),
  metal: rigMaterial(0x82c9c0, { metalness: 0.27 }),
  pale: rigMaterial(0xe8ecc6, { emissive: 0xc1963f, emissiveIntensity: 0.17 }),
  tailRing: new TorusGeometry(0.23, 0.042, 6, 32),
  basePlate: new TorusGeometry(0.48, 0.11, 6, 32),
  needle: new ConeGeometry(0.105, 0.6, 8),
});

/** A virus on six legs that lowers its capsid and injects downwards. */
export class DrillerRig extends CellCreatureRig {
  readonly weakPoint: Mesh;
  readonly nose = undefined;
  /** The pale spot on the capsid's front. */
  readonly face: Mesh;
  readonly supportMeshes: readonly Mesh[];
  private readonly head = new Group();
  /**
   * One per rig, unlike the materials in `COMMON`, because `shape` changes its colour and glow and
   * would otherwise tint other drillers too.
   */
  private readonly capsidMaterial = weakPointMaterial(0xe66e69, 0.4, {
    roughness: 0.32,
    metalness: 0.12,
    emissive: 0xa83929,
  });
  private readonly sheath: Mesh;
  private readonly injector: Mesh;
  private readonly rod: Mesh;
  private readonly legs: readonly Leg[];
  private readonly disc: Mesh;
  private readonly collar: Mesh;

  constructor() {
    super('driller');
    const { puppet, head } = this;
    const { cylinder } = RIG_GEOMETRIES;
    const { limb, dark, metal, pale, tailRing, basePlate, needle } = COMMON;
    const glowing = rigMaterial(0xffce93, { emissive: 0xff9f5c, emissiveIntensity: 1.1, roughness: 0.25 });

    puppet.add(head);
    const capsid = addRigMesh(new IcosahedronGeometry(0.94), this.capsidMaterial, head, [0, 3.17, 0]);
    capsid.name = 'capsid';
    capsid.rotation.x = 0.12;
    const edges = new LineBasicMaterial({ color: 0xffb9a0, transparent: true, opacity: 0.58 });
    // A child of the capsid, so the edges follow its swelling and turning by themselves.
    capsid.add(new LineSegments(new EdgesGeometry(capsid.geometry), edges));
    this.weakPoint = capsid;
    this.face = addBlob(head, pale, [0, 3.37, 0.9], [0.2, 0.34, 0.13]);
    this.sheath = addRigMesh(cylinder, metal, head, [0, 1.92, 0], [0.19, 1.05, 0.19]);
    for (let ring = 0; ring < 8; ring++) {
      addRigMesh(tailRing, ring % 2 ? metal : dark, head, [0, 1.37 + 0.105 * ring, 0]).rotation.x = FLAT;
    }

    addRigMesh(basePlate, limb, puppet, [0, 0.98, 0]).rotation.x = FLAT;
    this.injector = addRigMesh(needle, pale, puppet);
    // A cone points up along +y; half a turn makes it point down.
    this.injector.rotation.x = Math.PI;
    this.rod = addRigMesh(cylinder, metal, puppet, undefined, [0.086, 0.44, 0.086]);
    this.legs = listOf(6, (index) => {
      const angle = (index * Math.PI) / 3 + 0.1;
      const at = (reach: number, y: number) => new Vector3(reach * Math.cos(angle), y, reach * Math.sin(angle));
      return {
        hip: at(0.38, 1.02),
        restKnee: at(1.2, 1.1),
        knee: new Vector3(),
        upper: addRigMesh(cylinder, limb, puppet),
        lower: addRigMesh(cylinder, metal, puppet),
        pad: addBlob(puppet, dark, toTriple(at(1.5, 0.07)), [0.16, 0.07, 0.19]),
      };
    });
    // Pads only, so the needle's depth has no say when `fitSurface` looks for the lowest support.
    this.supportMeshes = this.legs.map(({ pad }) => pad);
    this.disc = addBlob(puppet, pale, [0, 0.028, 0], 1);
    this.collar = addRing(puppet, glowing, [0, 2.1, 0], 0.28, 0.075);
    this.collar.name = 'pressure-collar';
    this.collar.rotation.x = FLAT;
    letRoundsPass(this.collar);
    // Has to come last, since `shape` touches legs, disc and collar. The base class starts with a
    // NaN weight, which equals nothing, so this first pose surely reaches `shape`.
    this.animate(0);
  }

  /** Plants each foot on the ground under it; later poses keep them there. */
  ground(height: HeightAt): this {
    this.refresh();
    for (const { pad, knee, lower } of this.legs) {
      const foot = pad.getWorldPosition(new Vector3());
      // Moves the foot by the difference between the wanted and the measured gap: a pad 0.10 above
      // the ground goes down by 0.08. This happens in world space, hence the way back through
      // `worldToLocal` below.
      foot.y += PAD_CLEARANCE - supportGap([pad], height).minGap;
      pad.position.copy(this.puppet.worldToLocal(foot));
      placeLimb(lower, knee, pad.position, LOWER_LEG_RADIUS);
    }
    // `pose` would count this, but no pose runs here, and whoever measured the old footing must
    // learn that it no longer holds.
    this.revision++;
    this.refresh();
    return this;
  }

  metrics() {
    return {
      grounded: true,
      footBottomMin: Math.min(...this.supportMeshes.map(lowestPointY)),
      injectionY: lowestPointY(this.injector),
      attackDirection: [0, -1, 0],
    };
  }

  protected shape(prepare: number, attack: number, hit: number, raw: Readonly<AttackWeights>): void {
    const { head, weakPoint: capsid, capsidMaterial, disc, collar } = this;
    // Preparing and attacking both lower the head, a hit throws it up: full `prepare` and `attack`
    // give y = -0.52, and a full `hit` on top brings it back to -0.12.
    head.position.set(0, -0.24 * prepare - 0.28 * attack + 0.4 * hit, -0.07 * prepare);
    head.rotation.set(-0.04 * prepare + 0.15 * hit, 0, 0.03 * hit);
    this.sheath.scale.y = 1.05 - 0.13 * prepare;
    // The needle is 0.6 long, so its tip is 0.3 below this: at 0.19 in rest, and at 0.06 in a full
    // attack.
    this.injector.position.y = 0.49 - 0.13 * attack + 0.2 * hit;
    this.rod.position.y = this.injector.position.y + 0.45;
    for (const { hip, restKnee, knee, upper, lower, pad } of this.legs) {
      // Counted from the rest knee, so repeated poses don't add up. Full `prepare` lowers it from
      // 1.1 to 0.93.
      knee.set(restKnee.x, restKnee.y - 0.17 * prepare, restKnee.z + 0.1 * prepare);
      placeLimb(upper, hip, knee, UPPER_LEG_RADIUS);
      placeLimb(lower, knee, pad.position, LOWER_LEG_RADIUS);
    }

    // Grows from 0.07 to 0.23 with the attack, and a full hit closes it again.
    const spread = 0.07 + 0.16 * attack * (1 - hit);
    disc.scale.set(spread, 0.025, spread);
    // Takes the weights as given. Once a hit is complete its raw weight stays 1 through the
    // recovery, while the faded one would fall below 0.9 and bring the disc back.
    disc.visible = raw.attack > 0 && raw.hit < 0.9;

    // Stops at 0.85 of the way, so the capsid never takes on the full ready colour.
    capsidMaterial.color.lerpColors(CAPSID_AT_REST, CAPSID_READY, 0.85 * prepare);
    capsidMaterial.emissiveIntensity = 0.04 + 0.9 * prepare * (1 - hit);
    capsid.rotation.z = 0.08 + 0.1 * hit;
    capsid.scale.set(1 + 0.09 * prepare, 1.13 * (1 + 0.07 * prepare), 1 + 0.09 * prepare);

    collar.visible = prepare > 0.015 && hit < 0.25;
    // Slides down the tail from 2.16 to 0.91 as the pressure builds, which replaces the height
    // given in the constructor.
    collar.position.y = 2.16 - 1.25 * prepare;
    collar.scale.setScalar(1 + 0.12 * prepare);
  }
}
