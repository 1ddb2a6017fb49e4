import { Vector3 } from 'three';
import type { Point3 } from '../../../../math/vectors';
import { listOf } from '../../../cell-creatures';
import { arcBetween } from '../arcs';

export const WAVE_SLOTS = 4;
/** m/s, m and s. */
const WAVE = { speed: 34, width: 10, life: 4 };

/** The shader's form of `pulseAt`. */
export const PULSE_GLSL = /* glsl */ `
uniform float cellLifeTime;
uniform float cellLifeRadius;
uniform vec3 cellLifeCenter;
uniform vec3 cellLifeOrigins[${WAVE_SLOTS}];
uniform float cellLifeStarts[${WAVE_SLOTS}];
uniform float cellLifePowers[${WAVE_SLOTS}];
float cellLifePulseAt(vec3 point) {
  vec3 up = normalize(point - cellLifeCenter);
  float pulse = 0.0;
  for (int slot = 0; slot < ${WAVE_SLOTS}; slot++) {
    if (cellLifePowers[slot] <= 0.001) continue;
    float age = cellLifeTime - cellLifeStarts[slot];
    float arc = acos(clamp(dot(up, cellLifeOrigins[slot]), -1.0, 1.0)) * cellLifeRadius;
    float ahead = (arc - float(${WAVE.speed}) * age) / float(${WAVE.width});
    pulse += exp(-ahead * ahead) * max(0.0, 1.0 - age / float(${WAVE.life})) * cellLifePowers[slot];
  }
  return pulse;
}`;

const up = new Vector3();

/** Rings that run over the planet from where something happened. The uniforms are their only state. */
export class TissueWaves {
  readonly uniforms;
  /** Waves so far; the slots are used in turn. */
  waveIndex = 0;

  constructor(radius: number, center: Vector3) {
    this.uniforms = {
      cellLifeTime: { value: 0 },
      cellLifeRadius: { value: radius },
      cellLifeCenter: { value: center },
      cellLifeOrigins: { value: listOf(WAVE_SLOTS, () => new Vector3(0, 1, 0)) },
      cellLifeStarts: { value: listOf(WAVE_SLOTS, () => -100) },
      cellLifePowers: { value: listOf(WAVE_SLOTS, () => 0) },
    };
  }

  /** s */
  get time(): number {
    return this.uniforms.cellLifeTime.value;
  }

  get active(): number {
    return this.uniforms.cellLifePowers.value.filter((power) => power > 0).length;
  }

  start(point: Readonly<Point3>, power: number): void {
    const { cellLifeOrigins, cellLifeStarts, cellLifePowers, cellLifeCenter } = this.uniforms;
    const slot = this.waveIndex++ % WAVE_SLOTS;
    cellLifeOrigins.value[slot]!.subVectors(point, cellLifeCenter.value).normalize();
    cellLifeStarts.value[slot] = this.time;
    cellLifePowers.value[slot] = power;
  }

  update(dt: number): void {
    const { cellLifeTime, cellLifeStarts, cellLifePowers } = this.uniforms;
    cellLifeTime.value += dt;
    for (let slot = 0; slot < WAVE_SLOTS; slot++) {
      if (this.time - cellLifeStarts.value[slot]! >= WAVE.life) cellLifePowers.value[slot] = 0;
    }
  }

  pulseAt(point: Readonly<Point3>): number {
    const { cellLifeOrigins, cellLifeStarts, cellLifePowers, cellLifeCenter, cellLifeRadius } = this.uniforms;
    up.subVectors(point, cellLifeCenter.value).normalize();
    let pulse = 0;
    for (let slot = 0; slot < WAVE_SLOTS; slot++) {
      const power = cellLifePowers.value[slot]!;
      if (power <= 0) continue;
      const age = this.time - cellLifeStarts.value[slot]!;
      const arc = arcBetween(up, cellLifeOrigins.value[slot]!, cellLifeRadius.value);
      const ahead = (arc - WAVE.speed * age) / WAVE.width;
      pulse += Math.exp(-ahead * ahead) * (1 - age / WAVE.life) * power;
    }
    return pulse;
  }
}
