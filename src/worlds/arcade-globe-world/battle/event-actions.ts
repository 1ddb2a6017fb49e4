import { Vector3 } from 'three';
import type { EntityKind } from '../../../engine/contracts/entity-kinds';
import type { GameEntity } from '../../../engine/contracts/game-entity';
import type { GlobeHost } from '../world/collaborators';
import type { BattleContent } from './battle-content';

/** The buttons that lead to the first thing of a kind. */
const KIND_OF_EVENT: Readonly<Record<string, EntityKind>> = {
  train: 'train',
  coop: 'coop',
  airship: 'airship',
  icebreaker: 'icebreaker',
  cruiser: 'cruiser',
  bigdish: 'big-radar',
  radar: 'radar',
  miniport: 'rocket',
  spaceport: 'rocket',
  silo: 'silo-hatch',
  hangar: 'hangar',
  grove: 'tree',
  oil: 'fuel',
};
/** These make their object. */
const CALLED = new Set(['airraid', 'submarine']);
/** Metres from its site. */
const TOWER_REACH = 30;

/** The buttons of the mischief menu: each shows its object from orbit, and keeps it in the picture. */
export class EventActions {
  focused: { kind: string; target: GameEntity } | undefined;
  private readonly place = { id: 'globe-focus', name: '', radius: 30, position: new Vector3() };

  constructor(
    private readonly host: GlobeHost,
    private readonly content: BattleContent,
  ) {}

  actionTarget(event: string): GameEntity | null {
    const { entities, systems, arcade } = this.content;
    if (event === 'underworld') return systems.gate ?? null;
    if (event === 'rockfall') return systems.rockslide?.support ?? null;
    if (event === 'submarine') return arcade.sub ?? null;
    if (event === 'radio') return this.towerOf('radio');
    return entities.find(({ kind, alive }) => alive && kind === KIND_OF_EVENT[event]) ?? null;
  }

  actionAvailable(event: string): boolean {
    return CALLED.has(event) || this.actionTarget(event) !== null;
  }

  action(event: string, label?: string): boolean {
    const { host, content, place } = this;
    if (host.ctx.paused() || !host.status.active) return false;
    if (event === 'submarine') content.spawnSubmarine();
    const target = event === 'airraid' ? this.callRaid() : this.actionTarget(event);
    if (!target) {
      host.ctx.message('ОБЪЕКТ УЖЕ РАЗОБРАН.');
      return false;
    }
    if (!this.focused) host.locations.push(place);
    this.focused = { kind: event, target };
    place.name = label || target.name || 'ЦЕЛЬ';
    this.follow();
    host.atlasAction('focus', place.id);
    return true;
  }

  /** In each step. */
  follow(): void {
    if (!this.focused) return;
    const { atlas } = this.host;
    const { id, position } = this.place;
    position.copy(this.focused.target.pos);
    if (atlas.targetId === id) atlas.target.copy(position);
  }

  private callRaid(): GameEntity {
    const bomber = this.content.spawnBomber();
    this.host.ctx.message('АВИАНАЛЁТ: СЛЕДИ ЗА НЕБОМ.');
    return bomber;
  }

  private towerOf(siteId: string): GameEntity | null {
    const { surface } = this.host;
    const site = surface.sites.find(({ id }) => id === siteId);
    const up = new Vector3();
    const isTower = ({ kind, alive, pos }: GameEntity): boolean =>
      alive &&
      (kind === 'celltower' || kind === 'radar') &&
      site !== undefined &&
      surface.upAt(pos, up).angleTo(site.normal) * surface.radius < TOWER_REACH;
    return this.content.entities.find(isTower) ?? null;
  }
}
