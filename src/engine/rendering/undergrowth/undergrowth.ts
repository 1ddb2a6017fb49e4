import {
  type BufferGeometry,
  DynamicDrawUsage,
  Group,
  InstancedMesh,
  type IUniform,
  Matrix4,
  type MeshLambertMaterial,
  type PerspectiveCamera,
  Sphere,
  Vector3,
  Vector4,
} from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import { emptyList } from '../../../math/lists';
import { sendFirst, sendRange } from '../../../models/kit/send-first';
import { WideView } from '../../../models/kit/wide-view';
import type { Bed, Flora, Plant } from './flora';
import { plantMaterial, plantShadowMaterial, SHADOW_REACH, STRIDE } from './plant-material';

/** Plots are sown so far ahead of need, and forgotten so far behind it; m. */
const AHEAD = 2 * STRIDE;
const BEHIND = 6 * STRIDE;
/** A leap to another place is made up for over several frames, from the middle outwards. */
const PLOTS_IN_A_FRAME = 48;
/** While nothing is owed, so many of the coming plots are sown in a frame. */
const PLOTS_AHEAD_IN_A_FRAME = 2;
/** From a plant's foot to its tip, and on to the end of its shadow, m. */
const TALL = 3;
/** So near to the camera a plant is drawn with all its leaves, by quality level; m for a lens of 90°. */
const CLOSE_LOOK = [9, 15, 24] as const;
/** What a track does to a plant's size. */
const CRUSHED = new Vector3(1.1, 0.18, 1.1);

/** The plants of one bed in one plot, ready for the graphics card. */
interface Stand {
  readonly bed: number;
  readonly poses: Float32Array;
  readonly colours: Float32Array;
  readonly crushed: Uint8Array;
  /** Its first instance in one of the bed's meshes, while it is shown. */
  shown: { readonly mesh: InstancedMesh; readonly first: number } | undefined;
}

/** Draws the plants of one bed. */
interface DrawnBed {
  /** The plants that throw shadows or are looked at closely. */
  readonly near: InstancedMesh<BufferGeometry, MeshLambertMaterial>;
  readonly far: InstancedMesh<BufferGeometry, MeshLambertMaterial>;
}

interface Plot {
  readonly stands: readonly Stand[];
  /** Holds the plants and their shadows. */
  readonly bounds: Sphere;
  /** The last survey that found it near. */
  survey: number;
}

const pose = new Matrix4();
const foot = new Vector3();

/** A world's small plants and stones round the place in view, a draw for each form. Nothing of it can be hit or driven against. */
export class Undergrowth {
  readonly root = new Group();
  private readonly drawn: DrawnBed[];
  private readonly plots = new Map<number, Plot>();
  /** Plots that are near but not sown, the nearest last. */
  private readonly unsown: { plot: number; away: number }[] = [];
  /** By bed: what was planted in the plot that is being sown. */
  private readonly seedlings: { poses: number[]; colours: number[] }[];
  private readonly focus = { value: new Vector4(0, 0, 0, 1) };
  private readonly shownAt = new Vector3();
  private readonly view = new WideView();
  /** Of what is shown; nothing while some of it is missing or out of date. */
  private shownQuality: QualityLevel | undefined;
  private surveys = 0;

  /** `time`: seconds of any steady clock, for the wind. */
  constructor(
    private readonly flora: Flora,
    time: IUniform<number>,
  ) {
    const uniforms = { plantFocus: this.focus, plantTime: time };
    this.drawn = flora.beds.map((bed) => {
      const material = plantMaterial(bed, uniforms);
      const near = plantMesh(bed, bed.form, material);
      if (bed.castsShadow) near.customDepthMaterial = plantShadowMaterial(bed, uniforms);
      return { near, far: bed.farForm ? plantMesh(bed, bed.farForm, material) : near };
    });
    this.seedlings = flora.beds.map(() => ({ poses: [], colours: [] }));
    this.root.name = 'undergrowth';
    this.root.add(...this.drawn.flatMap(({ near, far }) => [near, far]));
  }

  /** Once a frame, when the camera has its place. */
  update(focus: Vector3, quality: QualityLevel, camera: PerspectiveCamera): void {
    const { unsown } = this;
    const reach = this.flora.reach[quality];
    this.root.visible = reach > 0;
    if (reach === 0) return;
    if (quality === this.shownQuality && focus.distanceTo(this.shownAt) < STRIDE) {
      for (let sown = 0; sown < PLOTS_AHEAD_IN_A_FRAME && unsown.length > 0; sown++) this.sow(unsown.pop()!.plot);
      this.focus.value.set(focus.x, focus.y, focus.z, reach);
      if (!this.view.holds(camera)) this.show(reach, quality, camera);
      return;
    }
    this.survey(focus, reach);
    const nearestGap = (): number => Math.min(reach, unsown.at(-1)?.away ?? reach);
    for (let sown = 0; sown < PLOTS_IN_A_FRAME && nearestGap() < reach; sown++) this.sow(unsown.pop()!.plot);
    this.shownAt.copy(focus);
    this.show(reach, quality, camera);
    this.focus.value.set(focus.x, focus.y, focus.z, nearestGap());
    this.shownQuality = nearestGap() < reach ? undefined : quality;
  }

  /** Flattens what stands so near to a place, m. It gets up again once nobody sees it. */
  crush(place: Vector3, within: number): void {
    this.flora.visitPlots(place, within, (plot) => {
      for (const stand of this.plots.get(plot)?.stands ?? []) this.crushStand(stand, place, within);
    });
  }

  /** The ground so near to a place has changed, m: its plots are sown anew. */
  forget(place: Vector3, within: number): void {
    this.flora.visitPlots(place, within, (plot) => {
      if (this.plots.delete(plot)) this.shownQuality = undefined;
    });
  }

  dispose(): void {
    for (const { near, far } of this.drawn) {
      for (const owned of [near, far, near.geometry, far.geometry, near.material, near.customDepthMaterial]) {
        owned?.dispose();
      }
    }
  }

  /** Lists the plots that are to be sown, and forgets those that were left behind. */
  private survey(focus: Vector3, reach: number): void {
    const { plots, unsown } = this;
    const survey = ++this.surveys;
    emptyList(unsown);
    this.flora.visitPlots(focus, reach + BEHIND, (plot, away) => {
      const sown = plots.get(plot);
      if (sown) sown.survey = survey;
      else if (away < reach + AHEAD) unsown.push({ plot, away });
    });
    unsown.sort((a, b) => b.away - a.away);
    plots.forEach((sown, plot) => {
      if (sown.survey !== survey) plots.delete(plot);
    });
  }

  private show(reach: number, quality: QualityLevel, camera: PerspectiveCamera): void {
    const { flora, drawn, plots, view } = this;
    view.follow(camera);
    // Through a sight, what is far looks near.
    const closeLook = CLOSE_LOOK[quality] * camera.projectionMatrix.elements[5]!;
    const castsShadows = quality > 0;
    for (const { near, far } of drawn) near.count = far.count = 0;
    for (const { stands } of plots.values()) for (const stand of stands) stand.shown = undefined;
    flora.visitPlots(this.shownAt, reach, (number, away) => {
      const plot = plots.get(number);
      if (!plot || !view.shows(plot.bounds.center, plot.bounds.radius)) return;
      const { center, radius } = plot.bounds;
      const isClose = camera.position.distanceTo(center) - radius < closeLook;
      for (const stand of plot.stands) {
        const { reach: share, castsShadow } = flora.beds[stand.bed]!;
        const isNear = isClose || (castsShadows && castsShadow && away < SHADOW_REACH);
        if (away <= share * reach) this.showStand(stand, drawn[stand.bed]![isNear ? 'near' : 'far']);
      }
    });
    drawn.forEach(({ near, far }, bed) => {
      near.castShadow = castsShadows && flora.beds[bed]!.castsShadow === true;
      for (const mesh of [near, far]) {
        mesh.visible = mesh.count > 0;
        if (!mesh.visible) continue;
        for (const buffer of [mesh.instanceMatrix, mesh.instanceColor!]) sendFirst(buffer, mesh.count);
      }
    });
  }

  private showStand(stand: Stand, mesh: InstancedMesh): void {
    const first = mesh.count;
    if (first + stand.crushed.length > mesh.instanceMatrix.count) return;
    mesh.instanceMatrix.array.set(stand.poses, 16 * first);
    mesh.instanceColor!.array.set(stand.colours, 3 * first);
    stand.shown = { mesh, first };
    mesh.count += stand.crushed.length;
  }

  private readonly plant: Plant = (bed, { elements }, { r, g, b }) => {
    const { poses, colours } = this.seedlings[bed]!;
    for (let index = 0; index < 16; index++) poses.push(elements[index]!);
    colours.push(r, g, b);
  };

  private sow(plot: number): void {
    const stands: Stand[] = [];
    const feet: Vector3[] = [];
    this.flora.sow(plot, this.plant);
    this.seedlings.forEach(({ poses, colours }, bed) => {
      if (poses.length === 0) return;
      for (let index = 12; index < poses.length; index += 16) feet.push(new Vector3().fromArray(poses, index));
      const crushed = new Uint8Array(poses.length / 16);
      stands.push({
        bed,
        poses: new Float32Array(poses),
        colours: new Float32Array(colours),
        crushed,
        shown: undefined,
      });
      emptyList(poses);
      emptyList(colours);
    });
    const bounds = new Sphere().setFromPoints(feet);
    bounds.radius += TALL;
    this.plots.set(plot, { stands, bounds, survey: this.surveys });
  }

  private crushStand({ poses, crushed, shown }: Stand, place: Vector3, within: number): void {
    for (let index = 0; index < crushed.length; index++) {
      if (crushed[index] || foot.fromArray(poses, 16 * index + 12).distanceToSquared(place) > within * within) continue;
      crushed[index] = 1;
      pose
        .fromArray(poses, 16 * index)
        .scale(CRUSHED)
        .toArray(poses, 16 * index);
      if (!shown) continue;
      shown.mesh.setMatrixAt(shown.first + index, pose);
      sendRange(shown.mesh.instanceMatrix, shown.first + index, 1);
    }
  }
}

function plantMesh({ name, capacity }: Bed, form: BufferGeometry, material: MeshLambertMaterial): DrawnBed['near'] {
  const mesh = new InstancedMesh(form, material, capacity);
  mesh.setColorAt(0, material.color);
  for (const buffer of [mesh.instanceMatrix, mesh.instanceColor!]) buffer.setUsage(DynamicDrawUsage);
  Object.assign(mesh, { name, count: 0, receiveShadow: true, frustumCulled: false });
  Object.assign(mesh.userData, { visualOnly: true, projectilePassThrough: true });
  return mesh;
}
