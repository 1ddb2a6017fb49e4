import { type Camera, type Frustum, type Object3D, Vector3 } from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import { emptyList } from '../../../math/lists';
import { flatLength } from '../../../math/scalars';
import { areCloserThan, type Point3 } from '../../../math/vectors';
import type { CaveGround } from '../cave-ground';
import type { GalleryZone } from '../galleries/gallery-zones';
import { BucketGrid } from '../rock/bucket-grid';
import { NearestLights } from '../view/nearest-lights';
import { FloraPatch } from './flora-patch';
import { planFlora } from './flora-plan';
import { FloraView } from './flora-view';
import { type FloraEntry, FOOT_LIFT, FUNGI, upFungus } from './fungus';
import { type BreakMode, FungusFracture } from './fungus-fracture';

/** So many fungi break into pieces at once; the others just vanish. */
const BURSTS: Record<BreakMode, number> = { blast: 6, uproot: 4, crush: 2 };
/** A blast must do more damage, and reach a fungus by more than this share. */
const HARMLESS = 4;
const LEAST_EXPOSURE = 0.15;
/** Of the blast that a direct hit makes, m. */
const HIT_RADIUS = 2;
/** A fungus whose floor has moved farther is uprooted, m. */
const UPROOTING = 0.28;
/** m/s, m, m */
const CRUSH = { slowest: 1.5, reach: 2.9, height: 3 } as const;
const LIGHT = { colour: 0x8be4cb, range: 42, reach: 58, height: 16, apart: 14 } as const;

const middle = new Vector3();

/** The glowing fungi of floor, rooms and ramp. */
export class CaveFlora {
  readonly patches: readonly FloraPatch[];
  readonly entries: readonly FloraEntry[];
  readonly fracture: FungusFracture;
  destroyed = 0;
  private readonly view: FloraView;
  private readonly glow: NearestLights<FloraEntry>;
  private readonly index: BucketGrid<FloraPatch>;
  private readonly patchOf = new Map<FloraEntry, FloraPatch>();
  private readonly nearPatches: FloraPatch[] = [];
  private readonly nearEntries: FloraEntry[] = [];

  constructor(
    private readonly cave: CaveGround,
    zones: readonly GalleryZone[],
  ) {
    const { ctx, scene, layout, expanse, fragments } = cave;
    const onHit = (patch: FloraPatch, damage: number, point: Vector3) => this.blast(point, HIT_RADIUS, damage, patch);
    this.patches = planFlora({ ...cave, seed: layout.seed, zones }).map((plan, id) => new FloraPatch(id, plan, onHit));
    this.entries = this.patches.flatMap(({ entries }) => entries);
    this.index = new BucketGrid(expanse);
    for (const patch of this.patches) {
      this.index.add(patch, patch.pos, patch.pos, patch.radius);
      for (const entry of patch.entries) this.patchOf.set(entry, patch);
    }
    this.fracture = new FungusFracture(scene, fragments);
    this.view = new FloraView(scene, this.patches, ctx.supplies.makeCanvas);
    this.glow = new NearestLights(scene, LIGHT);
  }

  get targets(): readonly FloraPatch[] {
    return this.patches;
  }

  /** True when the fungus lived. */
  destroy(
    entry: FloraEntry,
    {
      particles = true,
      impact = entry.pos,
      mode = 'blast',
    }: { particles?: boolean; impact?: Readonly<Point3>; mode?: BreakMode } = {},
  ): boolean {
    const patch = this.patchOf.get(entry);
    if (!entry.alive || !patch) return false;
    entry.alive = false;
    patch.living--;
    this.destroyed++;
    if (particles) this.fracture.break(entry, impact, mode);
    return true;
  }

  /** `target` is whatever the round struck: no cover shields the fungi of that patch. */
  blast(centre: Readonly<Point3>, radius: number, damage: number, target?: unknown): void {
    if (damage <= HARMLESS) return;
    const reached = this.livingNear(centre, radius).filter((entry) =>
      areCloserThan(upFungus(entry, 0.5, middle), centre, radius + 0.4 * entry.height),
    );
    if (reached.length === 0) return;
    const exposures = this.cave.physics.blastExposures(
      centre,
      reached.map((key) => ({ key, position: upFungus(key, 0.5, new Vector3()) })),
    );
    const struck = reached.filter(
      (entry) => this.patchOf.get(entry) === target || (exposures.get(entry) ?? 1) > LEAST_EXPOSURE,
    );
    this.destroyAll(struck, 'blast', centre);
  }

  groundChanged(centre: Readonly<Point3>, radius: number): void {
    const { support } = this.cave.expanse;
    const uprooted = this.livingNear(centre, radius).filter(
      ({ pos: { x, y, z } }) =>
        flatLength(x - centre.x, z - centre.z) < radius + 2 &&
        Math.abs(support(x, z, y + 0.1) + FOOT_LIFT - y) > UPROOTING,
    );
    this.destroyAll(uprooted, 'uproot', centre);
  }

  update(dt = 0): void {
    this.fracture.update(dt);
    const { pos: tank, sp } = this.cave.player;
    if (Math.abs(sp) < CRUSH.slowest) return;
    let crushed = 0;
    for (const entry of this.livingNear(tank, 0)) {
      const { x, y, z } = entry.pos;
      if (flatLength(x - tank.x, z - tank.z) >= CRUSH.reach || Math.abs(y - tank.y) >= CRUSH.height) continue;
      this.destroy(entry, { particles: crushed++ < BURSTS.crush, impact: tank, mode: 'crush' });
    }
  }

  render(camera: Camera, quality: QualityLevel = 1, time = 0, seen?: Frustum): void {
    const { pos: tank } = this.cave.player;
    this.view.update(camera.position, quality, seen);
    const lit = this.glow.choose(this.livingNear(tank, LIGHT.reach, true), tank, quality);
    for (const [index, entry] of lit.entries()) {
      const light = this.glow.lights[index]!;
      const { colour, intensity } = FUNGI[entry.kind].light!;
      upFungus(entry, 0.6, light.position);
      light.color.set(colour);
      light.intensity =
        intensity * (1 - entry.pos.distanceTo(tank) / LIGHT.reach) * (0.97 + 0.03 * Math.sin(1.2 * time + entry.phase));
    }
  }

  samples(): Object3D[] {
    return this.fracture.samples();
  }

  state() {
    const { entries, destroyed, view } = this;
    const types = { umbrella: 0, shelf: 0, fern: 0, moss: 0 };
    for (const { kind, alive } of entries) if (alive) types[kind]++;
    return {
      total: entries.length,
      living: entries.length - destroyed,
      destroyed,
      bodies: 0,
      fracture: this.fracture.state(),
      batches: view.batches.length,
      draws: view.draws,
      types,
      lights: this.glow.lights.map(({ position, intensity }) => ({ position: position.toArray(), intensity })),
      patches: this.patches
        .filter(({ alive }) => alive)
        .map(({ id, pos, living, entries: members }) => {
          const umbrella = members.find(({ kind, alive }) => alive && kind === 'umbrella');
          return { id, position: pos.toArray(), living, target: umbrella && upFungus(umbrella, 0.7, middle).toArray() };
        }),
    };
  }

  /** At least those whose caps may lie within reach; the list is reused. */
  private livingNear(point: Readonly<Point3>, reach: number, onlyGlowing = false): FloraEntry[] {
    const found = this.nearEntries;
    emptyList(found);
    for (const { entries } of this.index.gather(point, point, reach, this.nearPatches)) {
      for (const entry of entries) if (entry.alive && (!onlyGlowing || FUNGI[entry.kind].light)) found.push(entry);
    }
    return found;
  }

  private destroyAll(entries: readonly FloraEntry[], mode: BreakMode, impact: Readonly<Point3>): void {
    for (const [rank, entry] of entries.entries())
      this.destroy(entry, { particles: rank < BURSTS[mode], impact, mode });
  }
}
