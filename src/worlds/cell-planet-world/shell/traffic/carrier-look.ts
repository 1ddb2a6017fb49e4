/*
 * Assembles the visible carrier under one root and animates it. The constructor hangs deck, hull,
 * soft shell, nucleus, dna and two cargo groups on the root, with materials asked from the shared
 * kit. After that pose sets the inner motion purely from the time given, so the same time gives
 * the same picture and no state builds up between calls. Moving the root through the world is left
 * to the owner, who may also take the cargo groups away once it has stopped calling pose.
 */
import { Group, type Material, type Object3D } from 'three';
import type { Triple } from '../../../../math/vectors';
import { addMesh, type MeshOf, type TissueMaterial } from '../../../cell-creatures';
import { CARGO_PATTERN, type CarrierKit, DECK_PATTERN } from './carrier-kit';
import { DECK_Y, HULL_Y } from './carrier-shape';

export const CARRIER_PALETTE = [0x6faeaa, 0xb69b77, 0xa782ae, 0x76a58b, 0xc08a92, 0x799cb7, 0xa8af80] as const;

const NUCLEUS: Readonly<Triple> = [0, -4.4, -5];
const CARGO: readonly { base: Readonly<Triple>; colour: number }[] = [
  { base: [-3.25, -4.9, -1.35], colour: 0xc3939d },
  { base: [3.25, -4.5, 1.35], colour: 0xcaa073 },
];

/** Lets something float round its place, by up to `reach` m and `turn` rad. */
function sway(node: Object3D, base: Readonly<Triple>, time: number, start: number, reach: number, turn: number): void {
  // The three rates differ, so the path does not look like a plain loop. With all sines at 1 the
  // offsets are 0.5, 0.7 and 0.5 of the reach, together 0.995 of it, which keeps the promised
  // limit.
  const first = Math.sin(0.53 * time + start);
  const second = Math.sin(0.79 * time + 1.3 * start);
  const third = Math.sin(0.37 * time + 2 * start);
  node.position.set(base[0] + 0.5 * reach * first, base[1] + 0.7 * reach * second, base[2] + 0.5 * reach * third);
  node.rotation.set(turn * third, turn * first, turn * second);
}

/** A deck on a clear, breathing vesicle, in which its load floats. */
export class CarrierLook {
  readonly root = new Group();
  readonly deck: MeshOf<TissueMaterial>;
  readonly hull: MeshOf<TissueMaterial>;
  readonly softShell: MeshOf<Material>;
  readonly cargo: readonly Group[];
  private readonly nucleus: Object3D;
  private readonly dna: Object3D;
  private readonly motionPhase: number;

  constructor(kit: CarrierKit, index: number) {
    const { root } = this;
    const { geometries, castsShadows } = kit;
    const colour = CARRIER_PALETTE[index % CARRIER_PALETTE.length]!;
    // Sets neighbours out of step: carrier 0 starts at 0.4 rad, carrier 1 at 2.11.
    this.motionPhase = 1.71 * index + 0.4;
    this.deck = addMesh(root, geometries.deck, kit.material(0x75a793, { pattern: DECK_PATTERN }), [0, DECK_Y, 0]);
    this.hull = addMesh(root, geometries.hull, kit.material(colour, { opacity: 0.2 }), [0, HULL_Y, 0]);
    this.softShell = addMesh(root, geometries.softShell, kit.material(colour, { opacity: 0.13 }), [0, HULL_Y, 0]);
    this.nucleus = addMesh(root, geometries.nucleus, kit.material(0x5d7e92), NUCLEUS);
    this.dna = addMesh(root, geometries.dna, kit.material(0xd6d7a3), [0, HULL_Y, 5]);
    // It is mostly seen from below, in its own shade.
    this.deck.material.innerGlow = 0.34;
    this.deck.castShadow = castsShadows;
    // Both skins are see-through and one lies inside the other, so the inner one is drawn first.
    this.hull.renderOrder = 1;
    this.softShell.renderOrder = 2;
    this.cargo = CARGO.map((load) => {
      const group = new Group();
      addMesh(group, geometries.cargo, kit.material(load.colour, { pattern: CARGO_PATTERN })).castShadow = castsShadows;
      root.add(group);
      return group;
    });
  }

  /** `time` is the route's clock. */
  pose(time: number): void {
    const { motionPhase } = this;
    const breath = 0.91 * time + motionPhase;
    // The semi-axes never shrink below about 7.48, 4.59 and 10.83, which stays outside the hull's
    // 7.35, 4.45 and 10.7. Larger swings would let the hull poke through.
    this.softShell.scale.set(
      7.75 * (1 + 0.035 * Math.sin(breath)),
      4.8 * (1 + 0.044 * Math.sin(breath - 0.45)),
      11.15 * (1 + 0.029 * Math.sin(breath + 0.6)),
    );
    sway(this.nucleus, NUCLEUS, time, motionPhase, 0.22, 0.18);
    this.dna.rotation.set(0.12 * Math.sin(0.47 * time + motionPhase), 0, 0.12 * Math.sin(0.41 * time + motionPhase));
    for (let index = 0; index < CARGO.length; index++) {
      sway(this.cargo[index]!, CARGO[index]!.base, time, motionPhase + 2 * index + 1, 0.17, 0.1);
    }
  }

  glow(isHit: boolean): void {
    this.deck.material.emissiveIntensity = isHit ? 0.58 : 0.14;
    this.hull.material.emissiveIntensity = isHit ? 0.55 : 0.12;
  }
}
