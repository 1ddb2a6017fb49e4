/*
 * Draws the trap from the state it is handed and decides nothing about the fight. `layOut` shapes
 * the ground rings and must run again when the centre or the lysosomes' places change, while
 * `pose` only switches visibility, opacity and glow. Walls, sacs and zones are looked up by the
 * `index` of the trap's parts, so those indices have to match the order in which the meshes are
 * built here. The walls and zones stay unposed until the owner makes `hardRoot` visible.
 */
import { Group, type Object3D, SphereGeometry } from 'three';
import { RoundedBoxGeometry } from 'three/addons/geometries/RoundedBoxGeometry.js';
import { addMesh, listOf, type MeshOf, type TissueMaterial } from '../../../cell-creatures';
import type { LysosomePhase } from './acid';
import { type DevourerPhase, LYSOSOME, TRAP, WALL_HALF_SIZE, WALLS } from './devourer-figures';
import type { Lysosome, WallPanel } from './devourer-part';
import { CALM_GLOW, devourerTissue, GRAINS, LAYERS, WALL_CELLS } from './devourer-tissue';
import { GroundRing } from './ground-ring';
import type { GroundSite } from './ground-site';

interface DrawnTrap {
  readonly time: number;
  readonly phase: DevourerPhase;
  readonly panels: readonly WallPanel[];
  readonly lysosomes: readonly Lysosome[];
  lysosomePhase(part: Lysosome): LysosomePhase;
}

const COLOURS = {
  amber: 0xe1b16d,
  wall: 0x86a79b,
  lysosomes: [0xc58291, 0xcda182],
  acid: 0xe59276,
  warning: 0xe6bf86,
  marker: 0xff3a2a,
};
/** Half the width of a ring on the ground, m. */
const LINE = { marker: 0.18, zone: 0.12 };
/**
 * m inwards from the circle.
 */
const HALO_WIDTH = 7;

/** The marked circle, the walls, and the lysosomes with their zones. */
export class TrapLook {
  /** Hidden until the walls close. */
  readonly hardRoot = new Group();
  /** What breaks into pieces: all of it but the zones. */
  readonly solids = new Group();
  readonly walls: readonly MeshOf<TissueMaterial>[];
  readonly sacs: readonly MeshOf<TissueMaterial>[];
  private readonly zones: readonly { disc: GroundRing; rim: GroundRing }[];
  private readonly marker: GroundRing;
  /** The circle alone is a hair from behind the turret: this shows where it is, and which side is the bad one. */
  private readonly halo: GroundRing;

  constructor(parent: Object3D, castShadow: boolean) {
    const { hardRoot, solids } = this;
    const [width, height, thickness] = WALL_HALF_SIZE;
    // The box takes full sizes, so the half sizes are doubled.
    const slab = new RoundedBoxGeometry(2 * width, 2 * height, 2 * thickness, 2, 0.7);
    const sphere = new SphereGeometry(LYSOSOME.radius, 18, 12);
    // The walls share one slab, but each has a material of its own, because `pose` lights up a
    // struck wall alone. Wall 0 is the amber one.
    this.walls = listOf(WALLS, (index) => {
      const isAmber = index === 0;
      const material = devourerTissue(isAmber ? COLOURS.amber : COLOURS.wall, isAmber ? 0.77 : 0.38, WALL_CELLS);
      material.innerGlow = isAmber ? 0.7 : 0.35;
      const renderOrder = isAmber ? LAYERS.amber : LAYERS.walls;
      return Object.assign(addMesh(solids, slab, material), { castShadow, renderOrder });
    });
    this.sacs = COLOURS.lysosomes.map((colour) => {
      const material = Object.assign(devourerTissue(colour, 0.8, GRAINS), { innerGlow: 0.3 });
      return Object.assign(addMesh(solids, sphere, material), { castShadow, renderOrder: LAYERS.lysosomes });
    });
    // One zone for each sac, in the same order.
    this.zones = this.sacs.map(() => ({
      disc: new GroundRing(hardRoot, COLOURS.warning),
      rim: new GroundRing(hardRoot, COLOURS.warning),
    }));
    // The marker and the halo hang on the parent and not on `hardRoot`, since they have to show
    // while the walls are still hidden.
    this.marker = new GroundRing(parent, COLOURS.marker);
    this.halo = new GroundRing(parent, COLOURS.marker, 0);
    hardRoot.visible = false;
    parent.add(hardRoot.add(solids));
  }

  layOut(centre: GroundSite, lysosomes: readonly Lysosome[]): void {
    const { zoneRadius } = LYSOSOME;
    for (const { index, local } of lysosomes) {
      const { disc, rim } = this.zones[index]!;
      disc.layOut(centre, ...local, 0.2, zoneRadius);
      // The rim straddles the edge of the zone and is 0.24 m wide.
      rim.layOut(centre, ...local, zoneRadius - LINE.zone, zoneRadius + LINE.zone);
    }
    this.marker.layOut(centre, 0, 0, TRAP.radius - LINE.marker, TRAP.radius + LINE.marker);
    this.halo.layOut(centre, 0, 0, TRAP.radius - HALO_WIDTH, TRAP.radius);
  }

  pose(trap: DrawnTrap): void {
    const { time, phase } = trap;
    const { marker, halo } = this;
    marker.mesh.visible = halo.mesh.visible = phase === 'warning' || phase === 'closing';
    // The opacity swings between 0.17 and 0.53, about once in 1.6 s.
    marker.mesh.material.opacity = halo.mesh.material.opacity = 0.35 + 0.18 * Math.sin(4 * time);
    if (!this.hardRoot.visible) return;
    for (const { index, flash } of trap.panels)
      this.walls[index]!.material.emissiveIntensity = flash > 0 ? 0.62 : CALM_GLOW;
    // One throb for all lysosomes, so that their warnings pulse together.
    for (const part of trap.lysosomes) this.poseLysosome(part, trap.lysosomePhase(part), Math.sin(6 * time));
  }

  private poseLysosome({ index, flash }: Lysosome, { phase }: LysosomePhase, throb: number): void {
    const { disc, rim } = this.zones[index]!;
    const { material } = this.sacs[index]!;
    // In the other phases the zone is hidden; the warning values set on it below then do not show,
    // and only the sac's calm glow matters.
    disc.mesh.visible = rim.mesh.visible = phase === 'warning' || phase === 'acid';
    if (phase === 'acid') {
      disc.show(COLOURS.acid, 0.2);
      rim.show(COLOURS.acid, 0.8);
      material.emissiveIntensity = 0.65;
    } else {
      disc.show(COLOURS.warning, 0.055);
      rim.show(COLOURS.warning, 0.38 + 0.28 * throb);
      material.emissiveIntensity = phase === 'warning' ? 0.25 + 0.14 * throb : CALM_GLOW;
    }
    // This comes last, so that a hit shows over the glow of whichever phase it is.
    if (flash > 0) material.emissiveIntensity = 0.7;
  }
}
