/*
 * Offers the nucleolus and the strands as meshes to strike and turns a strike into lost enemy DNA.
 * The contact test finds the mesh and the point on it; a hit then takes its damage from the shared
 * progress, which alive, hp and locked read back, so no second count is kept here. The hit that
 * empties the DNA also scatters the meshes as debris and hides the nucleus.
 */
import { type Mesh, Vector3 } from 'three';
import type { EntityContact, GameEntity } from '../../../engine/contracts/game-entity';
import { firstMeshHit, MeshHit } from '../../../engine/library';
import { toTriple } from '../../../math/vectors';
import { type DnaScatter, scatterDna } from '../dna-pieces';
import type { CellSite } from '../site';

const FRACTURE: DnaScatter = {
  owner: 'enemy-dna',
  most: 14,
  leastSize: 0.05,
  speed: (piece) => 4 + (piece % 4),
  lift: 3,
  spin: (piece) => ({ x: 0.5 + 0.12 * piece, y: -0.9, z: 0.6 }),
};
const TWO_SIDED = { twoSided: true };

/**
 * Scratch result that the next contact test overwrites, which is why segmentContact hands out a
 * clone of its point.
 */
const met = new MeshHit();

/** The helix and the nucleolus in the foreign cell. Rounds always meet them; they do harm once the membrane is open. */
export class EnemyDnaTarget implements GameEntity {
  readonly id = 'enemy-dna';
  readonly kind = 'enemy-dna';
  readonly radius = 7.5;
  readonly contactRadius = 7.5;
  readonly hitR = 7.5;
  private readonly centre = new Vector3();
  private readonly meshes: readonly Mesh[];

  constructor(private readonly site: Pick<CellSite, 'ctx' | 'progress' | 'view' | 'fragments' | 'event' | 'burst'>) {
    const { nucleolus, dna } = site.view.enemy;
    nucleolus.name = 'nucleolus';
    for (const part of dna.parts) part.name = 'dna-strand';
    this.meshes = [nucleolus, ...dna.parts];
  }

  /**
   * Refreshes and returns one shared vector, so a caller that keeps it will see it change;
   * aimPoint makes a new one each time.
   */
  get pos(): Vector3 {
    return this.centre.setFromMatrixPosition(this.site.view.enemy.nucleus.matrixWorld);
  }

  get alive(): boolean {
    return this.hp > 0;
  }

  get hp(): number {
    return this.site.progress.enemyDna;
  }

  get locked(): boolean {
    return this.site.progress.membraneRemaining() > 0;
  }

  aimPoint(): Vector3 {
    return new Vector3().setFromMatrixPosition(this.site.view.enemy.nucleolus.matrixWorld);
  }

  segmentContact(from: Vector3, to: Vector3): EntityContact | undefined {
    const mesh = this.alive ? firstMeshHit(this.meshes, from, to, met, TWO_SIDED) : undefined;
    return mesh && { fraction: met.fraction, point: met.point.clone(), weak: true, mesh };
  }

  /**
   * The negated comparison also turns away NaN. Damage is capped at what is left: 50 against 30
   * takes 30, so the DNA ends at exactly 0.
   */
  hit(amount: number, point: Vector3): void {
    const { ctx, progress, view, fragments, event, burst } = this.site;
    if (this.locked || !this.alive || !(amount > 0)) return;
    const damage = Math.min(amount, progress.enemyDna);
    progress.enemyDna -= damage;
    event({ type: 'dna-hit', target: this.id, damage, position: toTriple(point) });
    burst(point, 6);
    if (this.alive) return;
    scatterDna(this.meshes, point, FRACTURE, fragments);
    view.enemy.nucleus.visible = false;
    ctx.kill();
    ctx.message('ВРАЖЕСКАЯ ДНК РАЗРУШЕНА. ВЕРНИСЬ В НАЧАЛЬНУЮ СКЛАДКУ.');
  }
}
