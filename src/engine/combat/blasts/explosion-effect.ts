import type { PointLight, Vector3 } from 'three';
import { colourFractions } from '../../../math/colours';
import type { GameRandom } from '../../../math/random-streams';
import { clamp } from '../../../math/scalars';
import type { ExplosionEffect, ParticleOptions, WorldEffects } from '../../contracts/effects';
import type { FlatTerrain } from '../../contracts/flat-terrain';

export interface ExplosionEffectParts {
  effects: WorldEffects;
  /** The fireball, and the earth or water that it throws up. */
  plumes: { blast(centre: Vector3, radius: number): void };
  /** The gameplay stream: what explodes moves the map's later chances on. */
  random: Pick<GameRandom, 'range'>;
  terrain: Pick<FlatTerrain, 'heightWithDeck' | 'deformCrater'>;
  /** The one lamp that all blasts and shots share. */
  flashLight: PointLight;
}

const FIRE = 0xffaa45;
/** Blasts higher than this leave the ground alone, m. */
const GROUND_REACH = 4;

const spark: ParticleOptions = { gr: 9, dg: 1.9 };
const smoke: ParticleOptions = { gr: -1.1, dg: 0.4, grow: 3.4, add: false, fd: 1.9, wd: 1 };
const ember: ParticleOptions = { gr: 22, dg: 0.3 };
const dust: ParticleOptions = { gr: 24, dg: 0.15, add: false };

/** What an explosion on the flat map looks like, and the hole that it leaves. */
export function createExplosionEffect(parts: ExplosionEffectParts): ExplosionEffect {
  const { effects, plumes, random, terrain, flashLight } = parts;
  const { spawnParticle } = effects;
  const fullTurn = (): number => random.range(0, 2 * Math.PI);

  const sparks = ({ x, y, z }: Vector3, count: number, R: number, colour: number): void => {
    const [red, green, blue] = colourFractions(colour);
    for (let index = 0; index < count; index++) {
      const angle = fullTurn();
      const rise = random.range(-0.3, 1);
      const speed = random.range(3, 2.4 * R);
      const flat = Math.sqrt(1 - rise * rise) * speed;
      const size = R * random.range(0.3, 0.65);
      const [vx, vz] = [flat * Math.cos(angle), flat * Math.sin(angle)];
      spawnParticle(x, y, z, vx, 0.9 * rise * speed, vz, red, green, blue, 1, size, random.range(0.22, 0.65), spark);
    }
  };

  /** Rounds bring smoke of their own, so that theirs is thinner. */
  const clouds = ({ x, y, z }: Vector3, count: number, R: number, ofRound: boolean): void => {
    for (let index = 0; index < count; index++) {
      const angle = fullTurn();
      const speed = random.range(1, 0.9 * R);
      const grey = random.range(0.24, 0.42);
      const py = y + random.range(0, 0.4 * R);
      const vy = random.range(1, 6);
      const size = R * (ofRound ? random.range(0.2, 0.5) : random.range(0.5, 1.1));
      const life = random.range(3.5, 9);
      const opacity = ofRound ? 0.25 : 0.55;
      const [vx, vz] = [speed * Math.cos(angle), speed * Math.sin(angle)];
      spawnParticle(x, py, z, vx, vy, vz, grey, 0.96 * grey, 0.92 * grey, opacity, size, life, smoke);
    }
  };

  const embers = ({ x, y, z }: Vector3, count: number, R: number): void => {
    for (let index = 0; index < count; index++) {
      const angle = fullTurn();
      const rise = random.range(-1, 1);
      const speed = random.range(1.5 * R, 4 * R);
      const flat = Math.sqrt(1 - rise * rise) * speed;
      const [vx, vz] = [flat * Math.cos(angle), flat * Math.sin(angle)];
      spawnParticle(x, y, z, vx, Math.abs(rise) * speed, vz, 1, 0.85, 0.5, 1, 0.7, random.range(0.3, 0.9), ember);
    }
  };

  const dirt = ({ x, y, z }: Vector3, count: number, R: number): void => {
    for (let index = 0; index < count; index++) {
      const angle = fullTurn();
      const speed = random.range(4, 1.6 * R);
      const vy = random.range(6, 2 * R);
      const size = random.range(0.4, 1.1);
      const [vx, vz] = [speed * Math.cos(angle), speed * Math.sin(angle)];
      spawnParticle(x, y, z, vx, vy, vz, 0.42, 0.35, 0.24, 0.9, size, random.range(0.6, 1.5), dust);
    }
  };

  return (position, R, { id, color = FIRE, crater = 1 }) => {
    const count = clamp(Math.floor(2.4 * R), 12, 64);
    sparks(position, count, R, color);
    clouds(position, Math.ceil(count * (id ? 0.16 : 0.7)), R, id !== undefined);
    embers(position, Math.ceil(0.5 * count), R);
    const { x, y, z } = position;
    if (y - terrain.heightWithDeck(x, z) < GROUND_REACH) {
      dirt(position, Math.ceil(0.6 * count), R);
      effects.addScorch(position, 0.55 * R);
      if (crater !== 0) terrain.deformCrater(x, z, Math.max(6, 0.78 * R), clamp(0.085 * R, 0.35, 2.7) * crater);
    }
    plumes.blast(position, R);
    effects.spawnShockRing(position, 2.1 * R, 0.5);
    flashLight.position.copy(position);
    flashLight.intensity = Math.max(flashLight.intensity, 0.9 * R);
    flashLight.distance = 9 * R;
  };
}
