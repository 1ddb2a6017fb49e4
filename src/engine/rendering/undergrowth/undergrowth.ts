import {
  type BufferGeometry,
  DynamicDrawUsage,
  Group,
  InstancedMesh,
  type IUniform,
  type Material,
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
import type { Flora, Plant } from './flora';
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
/** What a track does to a plant's size. */
const CRUSHED = new Vector3(1.1, 0.18, 1.1);

/** The plants of one bed in one plot, ready for the graphics card. */
interface Stand {
  readonly bed: number;
  readonly poses: Float32Array;
  readonly colours: Float32Array;
  readonly crushed: Uint8Array;
  /** Its first instance in the bed's mesh, while it is shown. */
  first: number | undefined;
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
  private readonly meshes: InstancedMesh<BufferGeometry, MeshLambertMaterial>[];
  private readonly plots = new Map<number, Plot>();
  /** Plots that are near but not sown, the nearest last. */
  private readonly unsown: { plot: number; away: number }[] = [];
  /** By bed: what was planted in the plot that is being sown. */
  private readonly seedlings: { poses: number[]; colours: number[] }[];
  private readonly focus = { value: new Vector4(0, 0, 0, 1) };
  private readonly shownAt = new Vector3();
  private readonly view = new WideView();
  /** By bed: so many of its plants, the first ones, throw shadows. */
  private readonly casters: number[];
  /** Of what is shown; nothing while some of it is missing or out of date. */
  private shownQuality: QualityLevel | undefined;
  private surveys = 0;

  /** `time`: seconds of any steady clock, for the wind. */
  constructor(
    private readonly flora: Flora,
    time: IUniform<number>,
  ) {
    const uniforms = { plantFocus: this.focus, plantTime: time };
    this.casters = flora.beds.map(() => 0);
    this.meshes = flora.beds.map((bed, index) => {
      const mesh = new InstancedMesh(bed.form, plantMaterial(bed, uniforms), bed.capacity);
      if (bed.castsShadow) this.castNear(mesh, index, plantShadowMaterial(bed, uniforms));
      mesh.setColorAt(0, mesh.material.color);
      for (const buffer of [mesh.instanceMatrix, mesh.instanceColor!]) buffer.setUsage(DynamicDrawUsage);
      Object.assign(mesh, { name: bed.name, count: 0, receiveShadow: true, frustumCulled: false });
      Object.assign(mesh.userData, { visualOnly: true, projectilePassThrough: true });
      return mesh;
    });
    this.seedlings = flora.beds.map(() => ({ poses: [], colours: [] }));
    this.root.name = 'undergrowth';
    this.root.add(...this.meshes);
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
    for (const mesh of this.meshes) {
      for (const owned of [mesh, mesh.geometry, mesh.material, mesh.customDepthMaterial]) owned?.dispose();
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
    const { flora, meshes, plots, view, casters } = this;
    view.follow(camera);
    for (const mesh of meshes) mesh.count = 0;
    for (const { stands } of plots.values()) for (const stand of stands) stand.first = undefined;
    const showPlots = (from: number, to: number): void =>
      flora.visitPlots(this.shownAt, to, (number, away) => {
        const plot = away < from ? undefined : plots.get(number);
        if (!plot || !view.shows(plot.bounds.center, plot.bounds.radius)) return;
        for (const stand of plot.stands) if (away <= flora.beds[stand.bed]!.reach * reach) this.showStand(stand);
      });
    showPlots(0, Math.min(reach, SHADOW_REACH));
    meshes.forEach(({ count }, bed) => {
      casters[bed] = count;
    });
    if (reach > SHADOW_REACH) showPlots(SHADOW_REACH, reach);
    meshes.forEach((mesh, bed) => {
      mesh.visible = mesh.count > 0;
      mesh.castShadow = quality > 0 && flora.beds[bed]!.castsShadow === true;
      if (mesh.visible) for (const buffer of [mesh.instanceMatrix, mesh.instanceColor!]) sendFirst(buffer, mesh.count);
    });
  }

  private showStand(stand: Stand): void {
    const mesh = this.meshes[stand.bed]!;
    if (mesh.count + stand.crushed.length > this.flora.beds[stand.bed]!.capacity) return;
    mesh.instanceMatrix.array.set(stand.poses, 16 * mesh.count);
    mesh.instanceColor!.array.set(stand.colours, 3 * mesh.count);
    stand.first = mesh.count;
    mesh.count += stand.crushed.length;
  }

  private castNear(mesh: InstancedMesh, bed: number, material: Material): void {
    let shown = 0;
    mesh.customDepthMaterial = material;
    mesh.onBeforeShadow = () => {
      shown = mesh.count;
      mesh.count = this.casters[bed]!;
    };
    mesh.onAfterShadow = () => {
      mesh.count = shown;
    };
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
        first: undefined,
      });
      emptyList(poses);
      emptyList(colours);
    });
    const bounds = new Sphere().setFromPoints(feet);
    bounds.radius += TALL;
    this.plots.set(plot, { stands, bounds, survey: this.surveys });
  }

  private crushStand({ bed, poses, crushed, first }: Stand, place: Vector3, within: number): void {
    const mesh = this.meshes[bed]!;
    for (let index = 0; index < crushed.length; index++) {
      if (crushed[index] || foot.fromArray(poses, 16 * index + 12).distanceToSquared(place) > within * within) continue;
      crushed[index] = 1;
      pose
        .fromArray(poses, 16 * index)
        .scale(CRUSHED)
        .toArray(poses, 16 * index);
      if (first === undefined) continue;
      mesh.setMatrixAt(first + index, pose);
      sendRange(mesh.instanceMatrix, first + index, 1);
    }
  }
}
