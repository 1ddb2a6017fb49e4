import { BackSide, type Mesh, MeshBasicMaterial, type Object3D, TorusGeometry, Vector3 } from 'three';
import type { Triple } from '../../../math/vectors';
import { type CellBodyRig, createCellBody } from '../../cell-creatures/bodies/cell-body';
import { cellShellMaterial, GLASS_ORDER, SHELL_SPHERE } from '../../cell-creatures/bodies/shell-material';
import { createTextLabel } from '../../cell-creatures/bodies/text-label';
import { addMesh, cellMaterial, type MeshOf } from '../../cell-creatures/meshes';
import type { CellProgress } from '../progress';
import type { ViewedSite } from '../site';
import { addHalo, type HaloMaterial } from './halo';

/** One of the two thickenings that have to be broken. */
interface Mark {
  readonly ring: MeshOf<MeshBasicMaterial>;
  /** A ring alone is a thin line from the flank: the golden boss in it and its halo show from every side. */
  readonly boss: Mesh;
  readonly halo: MeshOf<HaloMaterial>;
}

const COLOUR = 0x6ed1e5;
const GOLD = 0xf2c989;
const BREACHED = 0x77b6a0;

/** Of the lower (−1) or upper (+1) golden mark, in the foreign cell's frame. */
export function markPlace(side: number): Triple {
  return [0, 5 * side, 13.2];
}

/** The goal: a glassy cell with two golden marks, which tears open when both are broken. */
export class ForeignCellLook {
  readonly cell: CellBodyRig;
  readonly marks: readonly Mark[];
  private readonly coreGlow: MeshOf<HaloMaterial>;
  private readonly damage = { breach: 0, damage: 0 };

  constructor(parent: Object3D, { ctx, layout }: ViewedSite) {
    const name = 'Вражеская клетка';
    this.cell = createCellBody(parent, {
      name,
      position: layout.enemy,
      radius: 17,
      color: COLOUR,
      nucleusColor: 0x4f8bb9,
    });
    const { group, nucleus, envelope } = this.cell;
    createTextLabel(group, ctx.supplies.makeCanvas, 'ВРАЖЕСКАЯ ДНК', 0xadebf3, 18).position.y = 16;

    // The envelope draws only its near side: through the hole there would be no cell left.
    const inside = cellShellMaterial(COLOUR, { centre: 0.07, rim: 0.22, breachable: true });
    inside.side = BackSide;
    inside.uniforms.breach = envelope.material.uniforms.breach;
    addMesh(envelope, SHELL_SPHERE, inside).renderOrder = GLASS_ORDER.nucleus - 2;
    this.coreGlow = addHalo(nucleus, [0, 0, 0], 12, 0x6fb6e8, 0);
    this.coreGlow.renderOrder = GLASS_ORDER.nucleus - 1;

    const torus = new TorusGeometry(2.5, 0.18, 7, 28);
    const gold = Object.assign(cellMaterial(0xffc45c), { innerGlow: 0.75 });
    this.marks = [-1, 1].map((side) => {
      const ring = addMesh(group, torus, new MeshBasicMaterial({ color: GOLD }), markPlace(side));
      ring.quaternion.setFromUnitVectors(new Vector3(0, 0, 1), new Vector3(0, 0.4 * side, 1).normalize());
      const boss = addMesh(ring, SHELL_SPHERE, gold, undefined, [1.9, 1.9, 1.1]);
      const halo = addHalo(ring, [0, 0, 0], 7.5, 0xffb84d, 1);
      halo.renderOrder = GLASS_ORDER.cover;
      return { ring, boss, halo };
    });
  }

  update({ clock, membrane, enemyDnaShare }: CellProgress): void {
    const { marks, damage } = this;
    const isOpen = membrane.segments.every(isBreached);
    damage.breach = isOpen ? 1 : 0;
    damage.damage = 1 - enemyDnaShare;
    this.cell.pose(clock, damage);
    const beat = Math.sin(2.6 * clock);
    this.coreGlow.material.uniforms.strength.value = isOpen ? 0.5 + 0.12 * beat : 0.25;
    for (let index = 0; index < marks.length; index++) {
      const { ring, boss, halo } = marks[index]!;
      const stands = !isBreached(membrane.segments[index]!);
      ring.visible = !isOpen;
      ring.material.color.setHex(stands ? GOLD : BREACHED);
      ring.scale.setScalar(stands ? 1 : 0.86);
      boss.visible = halo.visible = stands;
      halo.material.uniforms.strength.value = 0.7 + 0.2 * beat;
    }
  }
}

function isBreached({ hp }: { readonly hp: number }): boolean {
  return hp <= 0;
}
