import { Mesh, type MeshBasicMaterial, type Object3D, RingGeometry, Vector3 } from 'three';
import type { GroundFrame } from '../../../engine/contracts/ground-frame';
import type { ApocalypseContext } from '../../../engine/contracts/worlds/apocalypse';
import { fromLevel } from '../../../math/attitude';
import { toTriple } from '../../../math/vectors';
import { warningMaterial } from '../../../models/kit/warning-marks';

type Ring = Mesh<RingGeometry, MeshBasicMaterial>;

interface MarkStrike {
  readonly position: Vector3;
  /** m */
  readonly radius: number;
  time: number;
  /** The blow has landed. */
  hit: boolean;
  readonly m: Ring;
}

const MOST_STRIKES = 2;
/** s */
const WARNING_TIME = 1.2;
const LIFETIME = 2;
const DAMAGE = 24;
/** The ring over the ground, m. */
const LIFT = 0.25;

const unitRing = (): RingGeometry => new RingGeometry(0.91, 1, 48).rotateX(-Math.PI / 2);
const up = new Vector3();
const point = new Vector3();

/** The boss's slam: a ring flickers on the ground, and who is still over it when the blow lands is hurt. */
export class MarkStrikes {
  /** Placed so far. */
  strikeCount = 0;
  private readonly live: MarkStrike[] = [];
  private readonly rings: Ring[];
  private readonly base = unitRing().getAttribute('position');

  constructor(
    private readonly ctx: Pick<ApocalypseContext, 'player' | 'shake' | 'erupt' | 'plumes' | 'damagePlayer'>,
    private readonly ground: GroundFrame,
    root: Object3D,
  ) {
    this.rings = Array.from({ length: MOST_STRIKES }, () => {
      const ring = new Mesh(unitRing(), warningMaterial({ color: 0xff9a3c, opacity: 0.9 }));
      ring.visible = ring.frustumCulled = false;
      // Over the dust of the volley, which has only just come down there.
      ring.renderOrder = 20;
      return ring;
    });
    root.add(...this.rings);
  }

  /** With both rings in use the request is dropped. */
  place(position: Vector3, radius: number): void {
    const m = this.rings.find((ring) => !ring.visible);
    if (!m) return;
    m.visible = true;
    this.live.push({ position: position.clone(), radius, time: 0, hit: false, m });
    this.strikeCount++;
  }

  update(dt: number): void {
    const { live } = this;
    // A blow can end the fight, which empties the list.
    for (let index = live.length - 1; index >= 0 && index < live.length; index--) {
      const strike = live[index]!;
      strike.time += dt;
      this.drape(strike);
      if (strike.time >= LIFETIME) {
        strike.m.visible = false;
        live.splice(index, 1);
      }
      if (strike.time >= WARNING_TIME && !strike.hit) this.land(strike);
    }
  }

  clear(): void {
    for (const { m } of this.live.splice(0)) m.visible = false;
  }

  state() {
    return this.live.map(({ position, radius, time, hit }) => ({ position: toTriple(position), radius, time, hit }));
  }

  private land(strike: MarkStrike): void {
    const { ctx } = this;
    strike.hit = true;
    ctx.shake(0.5);
    ctx.erupt(strike.position);
    ctx.plumes.thud(strike.position, strike.radius / 3);
    if (this.ground.distance(ctx.player(), strike.position) < strike.radius) ctx.damagePlayer(DAMAGE, 'УДАР САТАНЫ');
  }

  /** After the blow the ring runs outwards and fades. */
  private drape({ position, radius, time, m }: MarkStrike): void {
    const { ground, base } = this;
    const size = radius * (1 + 2 * Math.max(0, time - WARNING_TIME));
    const places = m.geometry.getAttribute('position');
    ground.up(position, up);
    for (let index = 0; index < base.count; index++) {
      fromLevel(up, size * base.getX(index), 0, size * base.getZ(index), point).add(position);
      ground.groundPoint(point, LIFT, point);
      places.setXYZ(index, point.x, point.y, point.z);
    }
    places.needsUpdate = true;
    m.material.opacity = time < WARNING_TIME ? 0.5 + 0.35 * Math.sin(22 * time) : Math.max(0, LIFETIME - time);
  }
}
