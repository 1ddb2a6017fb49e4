import { Vector2, Vector3 } from 'three';
import { levelled } from '../../../math/attitude';
import type { Point3 } from '../../../math/vectors';
import { emptyFrame } from '../ground/frames';
import type { TankOnSphere } from '../gunnery/tank-on-sphere';

const offset = new Vector3();

/** A heading-up map round the tank. Its answers are pixels of the canvas, in one vector that the next call overwrites. */
export class MinimapProjection {
  /** Pixels per metre. */
  scale = 1;
  private middle = 0;
  private readonly frame = emptyFrame();
  private readonly pixel = new Vector2();

  /** The map is `span` metres wide. */
  constructor(
    private readonly tank: Pick<TankOnSphere, 'frame'>,
    private readonly span: number,
  ) {}

  /** Before each drawing, on a canvas `size` pixels wide. */
  begin(size: number): void {
    this.tank.frame(this.frame);
    this.scale = size / this.span;
    this.middle = size / 2;
  }

  /** An offset from the tank, seen from straight above it. The frame's `right` is the player's left. */
  fromAbove(fromTank: Readonly<Point3>): Readonly<Vector2> {
    const { frame, middle, scale } = this;
    return this.pixel.set(middle - scale * frame.right.dot(fromTank), middle - scale * frame.forward.dot(fromTank));
  }

  /** A point, given from the planet's centre, at its true distance along the ground. */
  alongGround(point: Readonly<Point3>, radius: number): Readonly<Vector2> {
    const angle = offset.copy(point).angleTo(this.frame.up);
    return this.fromAbove(levelled(offset, this.frame.up).setLength(angle * radius));
  }
}
