import { Vector3 } from 'three';
import { OPENING } from './devourer-figures';
import type { WallPanel } from './devourer-part';

/** m outwards from the wall: beyond `free` the tank has escaped, behind `back` its crossing is forgotten. */
const PAST_WALL = { free: 5, back: -2 };
const SILL = -0.2;

const before = new Vector3();
const now = new Vector3();

/** Sees whether the tank drives out through a broken wall. */
export class EscapeWatch {
  private crossedExit: WallPanel | null = null;
  private readonly previousPlayer = new Vector3();

  constructor(private readonly panels: readonly WallPanel[]) {}

  start(hull: Vector3): void {
    this.crossedExit = null;
    this.previousPlayer.copy(hull);
  }

  /** The wall through which the tank has just got free. */
  checkEscape(hull: Vector3): WallPanel | null {
    for (const panel of this.panels) {
      if (panel.alive) continue;
      panel.measure(this.previousPlayer, before);
      const { z } = panel.measure(hull, now);
      if (before.z < 0 && z >= 0) {
        const { x, y } = before.lerp(now, -before.z / (z - before.z));
        if (Math.abs(x) < OPENING.width / 2 && y > SILL && y < OPENING.height) this.crossedExit = panel;
      }
      if (this.crossedExit !== panel) continue;
      if (z > PAST_WALL.free) return panel;
      if (z < PAST_WALL.back) this.crossedExit = null;
    }
    this.previousPlayer.copy(hull);
    return null;
  }
}
