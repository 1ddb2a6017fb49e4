import {
  type AnimationAction,
  AnimationClip,
  AnimationMixer,
  Box3,
  Group,
  LoopOnce,
  LoopRepeat,
  Matrix4,
  type Object3D,
  type SkinnedMesh,
  Vector3,
} from 'three';
import { clone } from 'three/addons/utils/SkeletonUtils.js';
import type { HeightAt } from '../../engine/contracts/ground-queries';
import { getOrMake } from '../../math/maps';
import { type Point3, toTriple } from '../../math/vectors';
import { drawCoarselyAfar } from '../../models/kit/coarse-triangles';
import { refreshWorldMatrices } from '../../models/kit/world-matrices';
import { ActorMaterial, RESTING_HEAT } from './actor-material';
import { type ActorId, actorModel, skinnedMeshesOf } from './actor-models';
import { type FlightEnvelope, flightEnvelopeOf } from './flight-envelope';
import { type SkinContact, SkinPicker } from './skin-picker';
import { collectSoles, type GapAt, type RigSole, sampleSole } from './soles';
import { WingSweep } from './wing-sweep';

interface PlayOptions {
  /** Holds the last frame instead of repeating. */
  once?: boolean;
  /** s; the clip's own without. */
  duration?: number;
  fade?: number;
  restart?: boolean;
}

interface RigLook {
  heat?: number;
  hurt?: number;
  /** rad; the demon only. */
  wingSweep?: number;
}

const START_CLIPS: Record<ActorId, string> = { spider: 'Idle', demon: 'idle1', bat: 'Bat_Flying' };
/** The bat's body above the rig's origin, m. */
const BAT_BODY_HEIGHT = 2.5;
const USUAL_CLEARANCE = 0.04; // m
/** Less is not worth moving every bone for, m. */
const SMALLEST_LIFT = 0.001;

/** Measured over every vertex, so once for each file. */
const startingWidths = new WeakMap<Object3D, number>();

const up = new Vector3();

/** One posable copy of a creature's model. Its owner hangs `g` under a group of its own. */
export class CreatureRig {
  readonly g = new Group();
  readonly model: Object3D;
  readonly meshes: SkinnedMesh[];
  readonly feet: RigSole[];
  readonly clips: readonly AnimationClip[];
  readonly mixer: AnimationMixer;
  readonly actions = new Map<string, AnimationAction>();
  action: AnimationAction;
  clock = 0;
  /** The bat only. Rigs share the record: an owner that scales `g` puts a copy in its place. */
  flightEnvelope: FlightEnvelope | undefined;
  private readonly material: ActorMaterial;
  private readonly wings: WingSweep;
  private readonly pickers: SkinPicker[];
  private readonly stills = new Map<AnimationAction, AnimationAction>();
  /** Where the model was when its bones were last brought up to date. */
  private readonly posedAt = new Matrix4();
  private poses = 0;

  constructor(
    readonly id: ActorId,
    { width = 12, scale = 22, brute = false } = {},
  ) {
    const file = actorModel(id);
    const { g } = this;
    g.name = `animated-${id}`;
    this.model = clone(file.scene);
    g.add(this.model);
    this.meshes = skinnedMeshesOf(this.model);
    this.clips = file.animations;
    this.mixer = new AnimationMixer(this.model);
    // Not faded in: the rig is measured in this pose.
    this.action = this.actionOf(START_CLIPS[id]).play();
    this.showTime(0);
    this.model.scale.multiplyScalar(id === 'demon' ? scale : width / this.startingWidth(file.scene));
    this.refresh();
    const body = id === 'bat' ? this.node('Body') : undefined;
    if (body) this.model.position.sub(body.getWorldPosition(up)).y += BAT_BODY_HEIGHT;

    this.material = new ActorMaterial(id, brute);
    for (const mesh of this.meshes) {
      mesh.material = this.material;
      mesh.castShadow = mesh.receiveShadow = true;
      mesh.userData.actorUniforms = this.material.actorUniforms;
    }
    // The demon is never small.
    if (id !== 'demon') for (const mesh of this.meshes) drawCoarselyAfar(mesh, width);
    this.refresh();
    this.feet = this.meshes.flatMap((mesh) => collectSoles(id, mesh));
    this.pickers = id === 'demon' ? [] : this.meshes.map((mesh) => new SkinPicker(mesh));
    this.wings = new WingSweep(g);
    const { duration } = this.action.getClip();
    if (id === 'bat') this.flightEnvelope = flightEnvelopeOf(g, width, (share) => this.showTime(share * duration));
  }

  get overlays(): WingSweep['overlays'] {
    return this.wings.overlays;
  }

  /** A bone or node of the model; look it up once. */
  node(name: string): Object3D | undefined {
    return this.model.getObjectByName(name);
  }

  play(name: string, options?: PlayOptions): AnimationAction {
    const previous = this.action;
    if (previous.getClip().name === name && !options?.restart) return previous;
    const { once = false, duration, fade = 0.12 } = options ?? {};
    const action = this.actionOf(name);
    (action === previous ? this.stillOf(previous) : previous).fadeOut(fade);
    action.reset();
    const ownDuration = action.getClip().duration;
    action.setLoop(once ? LoopOnce : LoopRepeat, Infinity).clampWhenFinished = once;
    action.setEffectiveTimeScale(duration && ownDuration ? ownDuration / duration : 1).setEffectiveWeight(1);
    this.action = action.play().fadeIn(fade);
    return action;
  }

  update(dt: number, look?: RigLook): void {
    this.wings.undo();
    this.clock += dt;
    this.mixer.update(dt);
    this.refresh();
    if (look?.wingSweep) {
      this.wings.apply(look.wingSweep);
      this.refresh();
    }
    const { heat, hurt } = this.material.actorUniforms;
    heat.value = look?.heat ?? RESTING_HEAT;
    hurt.value = look?.hurt ?? 0;
  }

  sampleFeet(heightAt: HeightAt): RigSole[] {
    return this.sampleGaps((point) => point.y - heightAt(point.x, point.z));
  }

  /** `sampleFeet` for any ground, a sphere's too. */
  sampleGaps(gapAt: GapAt): RigSole[] {
    this.model.updateWorldMatrix(true, false);
    if (!this.model.matrixWorld.equals(this.posedAt)) this.refresh();
    for (const sole of this.feet) sampleSole(sole, gapAt);
    return this.feet;
  }

  /** Stands the lowest sole `clearance` metres above the ground. The feet are true afterwards: no need to sample again. */
  ground(heightAt: HeightAt, clearance = USUAL_CLEARANCE): void {
    this.sampleFeet(heightAt);
    this.standOnSoles(clearance);
  }

  /** The second half of `ground`, after `sampleGaps`. It moves the model along the y axis of `g`. */
  standOnSoles(clearance = USUAL_CLEARANCE): void {
    let smallest = Infinity;
    for (const { gap } of this.feet) smallest = Math.min(smallest, gap);
    const lift = clearance - smallest;
    if (!Number.isFinite(lift) || Math.abs(lift) < SMALLEST_LIFT) return;
    const scale = up.setFromMatrixColumn(this.g.matrixWorld, 1).length();
    this.model.position.y += lift / scale;
    this.refresh();
    for (const sole of this.feet) {
      sole.gap += lift;
      sole.position.addScaledVector(up, lift / scale);
    }
  }

  /** Where a segment first meets a spider's or a bat's skin, as it was last posed. */
  segmentContact(from: Readonly<Point3>, to: Readonly<Point3>): SkinContact | undefined {
    let fraction = Infinity;
    for (const picker of this.pickers) fraction = Math.min(fraction, picker.firstFraction(from, to, this.poses));
    return fraction <= 1 ? { point: new Vector3().copy(from).lerp(to, fraction), fraction } : undefined;
  }

  state() {
    return {
      source: this.id,
      bones: this.meshes[0]!.skeleton.bones.length,
      animation: this.action.getClip().name,
      animationTime: this.action.time,
      feet: this.feet.map(({ name, position, gap }) => ({ name, position: toTriple(position), gap })),
      meshCount: this.meshes.length,
    };
  }

  private actionOf(name: string): AnimationAction {
    return getOrMake(this.actions, name, () => {
      const clip = this.clips.find((candidate) => candidate.name === name);
      if (!clip) throw new Error(`Missing ${this.id} animation ${name}`);
      return this.mixer.clipAction(clip);
    });
  }

  /** The pose that an action shows now, as an action of its own: a restarted clip would jump without one to leave. */
  private stillOf(action: AnimationAction): AnimationAction {
    const { name, duration, tracks } = action.getClip();
    const still = this.stills.get(action) ?? this.mixer.clipAction(new AnimationClip(name, duration, tracks));
    this.stills.set(action, still);
    still.reset().time = action.time;
    still.paused = true;
    return still.play();
  }

  private startingWidth(source: Object3D): number {
    return getOrMake(startingWidths, source, () => new Box3().setFromObject(this.model, true).getSize(up).x);
  }

  private showTime(seconds: number): void {
    this.mixer.setTime(seconds);
    this.refresh();
  }

  /** The renderer updates the skeletons by itself, and nothing else reads them. */
  private refresh(): void {
    refreshWorldMatrices(this.g);
    this.posedAt.copy(this.model.matrixWorld);
    this.poses++;
  }
}
