import { type PerspectiveCamera, Vector3 } from 'three';
import { UP } from '../../../math/axes';
import { clamp } from '../../../math/scalars';
import type { PageId } from '../../contracts/page-elements';
import type { PageHost } from '../../contracts/page-host';
import { type BanterActor, type BanterBubble, BanterDirector, type BanterScene, groupOf } from './banter-director';

interface BanterView extends BanterScene {
  actors?: readonly BanterActor[];
  camera?: PerspectiveCamera;
  /** Up at a place; absent: +y. */
  up?(point: Vector3, out: Vector3): Vector3;
  /** Something stands between the camera and the bubble. */
  occluded?(from: Vector3, to: Vector3, actor: BanterActor): boolean;
}

interface EnemyBanterHost {
  page: PageHost;
  /** Size of the window in CSS pixels. */
  viewport(): { width: number; height: number };
}

interface Slot {
  readonly id: PageId;
  bubble?: BanterBubble;
  isHidden: boolean;
  /** Director's time of the next look for what stands in the way. */
  nextLook: number;
  isOccluded: boolean;
}

const LAYER = 'enemy-comic-banter';
const HEIGHT = 7; // m over the tank's ground point
/** Of the widest bubble, a little tilted, px. */
const HALF_WIDTH = 116;
/** Panels may push a bubble aside this far; farther from its tank it would seem to be another's, px. */
const MOST_ASIDE = 90;
const LOOK_INTERVAL = 0.25; // s

const anchor = new Vector3();
const up = new Vector3();
const screen = new Vector3();

/** Speech bubbles over enemy tanks: a few page elements that follow them through the frame. */
export class EnemyBanter {
  readonly director: BanterDirector;
  private readonly slots: readonly Slot[];

  constructor(
    private readonly host: EnemyBanterHost,
    readonly touch = false,
  ) {
    const { page } = host;
    this.director = new BanterDirector({ max: touch ? 1 : 2 });
    page.append('div', LAYER);
    page.attribute(LAYER, 'aria-hidden', 'true');
    this.slots = Array.from({ length: this.director.max }, (_, index) => {
      const id = `enemy-comic-bubble-${index}` as const;
      page.append('div', id, LAYER);
      page.className(id, 'enemy-comic-bubble', true);
      page.style(id, 'transform-origin', '50% 100%');
      page.show(id, false);
      return { id, isHidden: true, nextLook: 0, isOccluded: false };
    });
  }

  /** Once for each frame. */
  update(dt: number, view: BanterView): void {
    const { director, touch, slots } = this;
    const { actors = [], camera, enabled = true, world, player } = view;
    director.update(dt, actors, { world, enabled, player, maxDistance: touch ? 85 : 110 });
    if (!camera) return;
    for (let index = 0; index < slots.length; index++) {
      const bubble = enabled ? director.active[index] : undefined;
      this.place(slots[index]!, bubble, camera, view);
    }
  }

  clear(): void {
    this.director.reset();
    for (const slot of this.slots) this.hide(slot);
  }

  state() {
    return this.director.state();
  }

  dispose(): void {
    this.clear();
    this.host.page.element(LAYER)?.remove();
  }

  private place(slot: Slot, bubble: BanterBubble | undefined, camera: PerspectiveCamera, view: BanterView): void {
    const group = bubble && groupOf(bubble.actor);
    if (!bubble || !group) {
      slot.bubble = undefined;
      this.hide(slot);
      return;
    }
    const { page } = this.host;
    const { time } = this.director;
    group.updateWorldMatrix(true, false);
    anchor.setFromMatrixPosition(group.matrixWorld);
    anchor.addScaledVector(view.up?.(anchor, up) ?? UP, HEIGHT);
    if (slot.bubble !== bubble) {
      slot.bubble = bubble;
      slot.nextLook = 0;
      page.text(slot.id, bubble.text);
    }
    if (time >= slot.nextLook) {
      slot.nextLook = time + LOOK_INTERVAL;
      slot.isOccluded = view.occluded?.(camera.position, anchor, bubble.actor) === true;
    }
    const { width, height } = this.host.viewport();
    screen.copy(anchor).project(camera);
    const x = (0.5 + 0.5 * screen.x) * width;
    const y = (0.5 - 0.5 * screen.y) * height;
    const isOnScreen = screen.z >= 0 && screen.z <= 1 && x >= 18 && x <= width - 18 && y >= 30 && y <= height - 110;
    const wanted = clamp(x, HALF_WIDTH, width - HALF_WIDTH);
    const free = page.clearPlace(slot.id, { x: (2 * wanted) / width - 1, y: 1 - (2 * y) / height });
    const left = (0.5 + 0.5 * free.x) * width;
    const top = (0.5 - 0.5 * free.y) * height;
    if (slot.isOccluded || !isOnScreen || Math.hypot(left - wanted, top - y) > MOST_ASIDE) {
      this.hide(slot);
      return;
    }
    const age = time - bubble.start;
    const scale = Math.min(1, 0.86 + 0.9 * age).toFixed(3);
    const way = `translate(${left.toFixed(1)}px, ${top.toFixed(1)}px) translate(-50%, -100%)`;
    page.style(slot.id, 'transform', `${way} rotate(${bubble.tilt}deg) scale(${scale})`);
    page.style(slot.id, 'opacity', Math.min(1, 8 * age, 4 * (bubble.end - time)).toFixed(2));
    if (!slot.isHidden) return;
    slot.isHidden = false;
    page.show(slot.id, true);
  }

  private hide(slot: Slot): void {
    if (slot.isHidden) return;
    slot.isHidden = true;
    this.host.page.show(slot.id, false);
  }
}
