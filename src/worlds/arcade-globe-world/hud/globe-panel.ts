import { addButton, addPanel, addText } from '../../planet-trajectory';
import type { SurfaceSite } from '../ground/surface-site';
import type { GlobeHost, GlobePopulation } from '../world/collaborators';
import { siteName } from '../world/site-names';
import type { GlobePage } from './globe-page';
import type { SitePoints } from './site-points';

export interface GlobePanelParts extends Pick<GlobeHost, 'ctx' | 'physics'> {
  sites: SitePoints;
  content: Pick<GlobePopulation, 'systems' | 'wave' | 'enemies'>;
  replay: { readonly active: boolean; readonly available: boolean; open(): unknown; close(): unknown };
  cycleCamera(): unknown;
  toggleAtlas(): unknown;
}

const PANEL = 'arcade-globe-panel';
const BIRDS = 8;
const ROCKET_PHASES: Readonly<Record<string, string>> = {
  idle: 'СТОИТ',
  countdown: 'ОТСЧЁТ',
  launch: 'ВЗЛЁТ',
  aborted: 'ОТМЕНА',
  falling: 'ПАДАЕТ',
  wreck: 'РАЗБИТА',
  departed: 'УЛЕТЕЛА',
};

export function livingEnemies({ enemies }: Pick<GlobePopulation, 'enemies'>): number {
  let count = 0;
  for (const { alive } of enemies) if (alive) count++;
  return count;
}

/** Tells where the tank is and what there is to do, and holds the globe's own buttons. */
export class GlobePanel {
  private readonly page: GlobePage;

  constructor(private readonly parts: GlobePanelParts) {
    const { ctx, replay, cycleCamera, toggleAtlas } = parts;
    const page: GlobePage = ctx.supplies.page;
    this.page = page;
    addPanel(page, 'details', PANEL, 'Глобус');
    const panel = page.element<HTMLDetailsElement>(PANEL);
    if (panel) panel.open = !ctx.mobileDevice && !ctx.touchMode;
    addText(page, 'summary', `${PANEL}-title`, PANEL, 'БОЛЬШОЙ КОРВАНТ · ГЛОБУС');
    addText(page, 'p', `${PANEL}-place`, PANEL);
    addText(page, 'p', `${PANEL}-mission`, PANEL);
    const row = `${PANEL}-buttons`;
    page.append('div', row, PANEL);
    addButton(page, `${PANEL}-view`, row, 'Обзор', cycleCamera);
    addButton(page, `${PANEL}-atlas`, row, 'Глобус · M', toggleAtlas);
    addButton(page, `${PANEL}-exit`, row, 'Плоский корвант', () => ctx.exit());
    addButton(page, `${PANEL}-replay`, row, 'ПОВТОР', () => (replay.active ? replay.close() : replay.open()));
  }

  show(shown: boolean): void {
    this.page.show(PANEL, shown);
  }

  /** Once a frame. */
  update(): void {
    const { ctx, physics, sites, replay } = this.parts;
    const { page } = this;
    const site = sites.nearest(ctx.player.pos);
    const gear = physics.lowGear ? 'Q: ПОНИЖЕННАЯ' : 'Q: ПОНИЖАЙКА';
    page.text(`${PANEL}-place`, `${siteName(site)} · ${Math.abs(ctx.player.sp).toFixed(1)} м/с · ${gear}`);
    page.text(`${PANEL}-mission`, this.missionAt(site));
    page.text(`${PANEL}-replay`, replay.active ? 'К ТАНКУ' : 'ПОВТОР');
    page.attribute(`${PANEL}-replay`, 'disabled', replay.available ? undefined : '');
  }

  remove(): void {
    this.page.element(PANEL)?.remove();
  }

  private missionAt({ id }: SurfaceSite): string {
    const { content } = this.parts;
    const { yard, spaceport, coop } = content.systems;
    switch (id) {
      case 'yard':
        return yard?.tasks.state().item?.title ?? 'ДВОР: ТРИ ЗАДАЧИ ВЫПОЛНЕНЫ';
      case 'spaceport': {
        const { phase = '', countdown = 0 } = spaceport?.rocket ?? {};
        return `Ракета: ${ROCKET_PHASES[phase] ?? ''} · ${Math.max(0, Math.ceil(countdown))} с`;
      }
      case 'farm':
      case 'coop':
        return `На свободе: ${coop?.flock.state().escaped ?? 0}/${BIRDS}`;
      default:
        return `Волна ${content.wave} · противников ${livingEnemies(content)}`;
    }
  }
}
