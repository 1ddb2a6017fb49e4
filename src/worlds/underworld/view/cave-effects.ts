import { Color, type Object3D, Vector3 } from 'three';
import { roundSpec } from '../../../catalogues/round-spec';
import type { DebrisItem } from '../../../engine/contracts/debris';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import type { BlastAmmo } from '../../../engine/contracts/structure-context';
import type { ShotLaunch } from '../../../engine/contracts/sub-world';
import type { UnderworldContext } from '../../../engine/contracts/world-context';
import {
  CombatEffects,
  DebrisDust,
  FireAndDust,
  type FirePatch,
  FlatGround,
  GroundMarks,
  TrackPrints,
} from '../../../engine/library';
import { UP } from '../../../math/axes';
import { colourFractions } from '../../../math/colours';
import { beats } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import { Flashes } from '../../heightfield-kit';
import { isInSea, SEA } from '../floor/ground-kinds';
import { CAUSEWAY_HALF_WIDTH, type LavaCooling } from '../foundry/lava-cooling';
import type { ToolEffect } from '../industry/mine-site';
import type { SupportAt } from '../rock/cave-expanse';
import type { CaveLights } from './cave-lights';

interface CaveEffectsParts {
  ctx: Pick<UnderworldContext, 'player' | 'quality'>;
  scene: Object3D;
  lights: Pick<CaveLights, 'flash' | 'update'>;
  cooling: Pick<LavaCooling, 'active' | 'z0'>;
  support: SupportAt;
  /** Floor or deck, whichever the tank is on: marks lie there. */
  ground: HeightAt;
}

/** A blast of this kind is white, and has no fire. */
export const STEAM_BURST = { id: 'steam', color: 0xc5d6d2 } as const;

const HEAVY = roundSpec('he');
const FLASHES = { most: 16, seconds: 0.55, colour: 0xffa34d, opacity: 0.9, radiusPerSize: 0.16, leastRadius: 0.3 };
/** A blast farther from the ground that marks lie on leaves none, m. */
const SCORCH_REACH = 5;
const TRACK_DUST = { colour: colourFractions(0x4d5254), look: { gr: -0.4, grow: 2, add: false } };
const FLAMES_PER_SECOND = 5;
const STEAM_JETS = 26;
/** Smoke and dust are painted as lit by day; down here they get this share of that light. */
const SMOKE_LIGHT = 0.34;
/** Steam catches more of it. */
const STEAM = new Color(STEAM_BURST.color).multiplyScalar(1.9);
const CHIMNEY = { colour: new Color(0x6c5e54).multiplyScalar(1.6), drift: new Vector3(0.3, 3, 0.1) };
const TOOL = roundSpec('ap');

const drift = new Vector3();

/** All that is only for the eye: flashes, fire, smoke, steam and the marks on the ground. */
export class CaveEffects {
  readonly combatFx: CombatEffects;
  readonly groundMarks: GroundMarks;
  readonly flashes: Flashes;
  /** The camera's place, as of the last frame. */
  readonly eye = new Vector3();
  private readonly frame: FlatGround;
  private readonly fireAndDust: FireAndDust;
  private readonly prints = new TrackPrints((x, z, yaw) => this.stamp(x, z, yaw));
  private debrisDust?: DebrisDust;
  private time = 0;

  constructor(private readonly parts: CaveEffectsParts) {
    const { ctx, scene, support, ground } = parts;
    this.combatFx = new CombatEffects(scene, { light: SMOKE_LIGHT });
    this.groundMarks = new GroundMarks(scene, ground, { tracks: 100, scars: 24, playerTracks: 100 });
    this.flashes = new Flashes(scene, FLASHES);
    this.frame = new FlatGround({
      height: (x, z, y) => support(x, z, y + 2),
      waterLevel: (x, z) => (isInSea(x, z) ? SEA.level : Number.NEGATIVE_INFINITY),
    });
    this.fireAndDust = new FireAndDust({
      scene,
      eye: this.eye,
      ground: this.frame,
      quality: ctx.quality,
      light: SMOKE_LIGHT,
    });
  }

  /** From now on these pieces raise dust where they land. */
  watchDebris(items: readonly DebrisItem[]): void {
    this.debrisDust = new DebrisDust(items, this.fireAndDust.plumes, this.frame);
  }

  muzzle({ origin, direction }: ShotLaunch): void {
    this.fireAndDust.muzzle(origin, direction);
    this.parts.lights.flash(origin, 2);
  }

  readonly blast = (point: Vector3, radius: number, { id = HEAVY.id, color = HEAVY.color }: BlastAmmo = {}): void => {
    const { lights, ground } = this.parts;
    if (Math.abs(point.y - ground(point.x, point.z)) < SCORCH_REACH) {
      this.groundMarks.scorch(point, Math.max(1, 0.35 * radius));
    }
    if (id === STEAM_BURST.id) {
      this.blowOff(point, radius);
      return;
    }
    this.combatFx.impact(point, { id, color }, UP);
    this.fireAndDust.blast(point, radius, { id, color });
    lights.flash(point, radius);
  };

  /** One cloud of that radius in m. Steam and chimneys go on for long: as puffs they would take a draw call each. */
  steam(point: Point3, velocity: Point3, radius: number): void {
    this.fireAndDust.plumes.cloud(point, velocity, radius, 2.4, STEAM);
  }

  chimneySmoke(mouth: Point3): void {
    this.fireAndDust.plumes.cloud(mouth, CHIMNEY.drift, 2.2, 3, CHIMNEY.colour);
  }

  /** Something heavy comes down. */
  readonly thud = (point: Vector3, radius: number): void => {
    this.fireAndDust.plumes.thud(point, radius);
  };

  /** A machine's tool bites rock. */
  readonly toolEffect: ToolEffect = (point, radius, direction) => {
    this.combatFx.impact(point, TOOL, direction);
    this.fireAndDust.plumes.thud(point, radius);
  };

  leavePrints(dt: number): void {
    this.prints.update(this.parts.ctx.player, dt);
  }

  /** One fixed step. */
  update(dt: number, fires: readonly FirePatch[]): void {
    const { ctx, lights } = this.parts;
    this.time += dt;
    if (beats(this.time, dt, FLAMES_PER_SECOND)) {
      for (const { p } of fires) this.fireAndDust.plumes.flames(p, 2.4);
    }
    this.groundMarks.update(dt);
    this.flashes.update(dt);
    this.combatFx.quality = ctx.quality();
    this.combatFx.update(dt);
    this.debrisDust?.update();
    this.fireAndDust.update(dt);
    lights.update(dt);
  }

  /** A wall of steam rolls out as far as the blast reaches, and a column stands over the boiler. */
  private blowOff(point: Vector3, radius: number): void {
    this.fireAndDust.effects.spawnShockRing(point, radius, 0.6, STEAM_BURST.color);
    for (let jet = 0; jet < STEAM_JETS; jet++) {
      const speed = radius * (0.35 + 0.3 * (jet % 3));
      this.steam(point, drift.set(speed * Math.sin(2.4 * jet), 3, speed * Math.cos(2.4 * jet)), 4.5);
      if (jet % 4 === 0) this.steam(point, drift.set(0, 12 + 1.6 * jet, 0), 3.5);
    }
  }

  private stamp(x: number, z: number, yaw: number): void {
    const { ctx, cooling } = this.parts;
    this.groundMarks.stamp(x, z, yaw, cooling.active && Math.abs(x) < CAUSEWAY_HALF_WIDTH && z > cooling.z0);
    const y = ctx.player.pos.y + 0.3;
    this.fireAndDust.effects.spawnParticle(x, y, z, 0, 0.6, 0, ...TRACK_DUST.colour, 0.3, 1.2, 1.2, TRACK_DUST.look);
  }
}
