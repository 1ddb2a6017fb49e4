/** The panel as a pure function of readings, in five stages. Each overrides what the earlier ones wrote. */

import type { GroundReading, HubReading, PanelReadings, ShotReading } from './panel-readings';
import { type ButtonTexts, blankButtons, offerReceptor, offerSite, type PanelButtons } from './receptor-texts';

export interface PanelTexts {
  heading: string;
  terrain: string;
  orbit: string;
  encounter: string;
  /** The encounter line stands in the orbit line's place. */
  showsEncounter: boolean;
  danger: 'normal' | 'critical' | 'capture';
  hint: string;
  atReceptor: boolean;
  /** The encounter line stays while the camera is with a shell. */
  filmDanger: boolean;
  buttons: PanelButtons;
}

/** Nearer than this, a site or a receptor has its buttons shown; farther than that, a site gives no heading; m. */
const CLOSE = 23;
const HEADING_REACH = 230;
/** % */
const LOW_DNA = 35;

export function seconds(time: number): string {
  return Math.max(0, time).toFixed(1);
}

export function panelTexts(readings: Readonly<PanelReadings>): PanelTexts {
  const panel = baseStage(readings);
  activityStage(panel, readings);
  circulationStage(panel, readings);
  tacticalStage(panel, readings);
  devourerStage(panel, readings);
  return panel;
}

function terrainLine({ place, liquid, height, odometer, speed }: GroundReading): string {
  const level = Math.round(height);
  const relief = level < 0 ? `яма ${-level}` : level > 3 ? `подъём +${level}` : Math.round(odometer);
  return `${place}${liquid ? ` · ${liquid}` : ''} · ${relief} м · ${Math.abs(speed).toFixed(1)} м/с`;
}

function orbitLine(shot: ShotReading | null, circularSpeed: number): string {
  if (!shot) {
    const [circular, escaping] = [circularSpeed, Math.SQRT2 * circularSpeed].map(Math.round);
    return `Касательный выстрел: около ${circular} м/с. Медленнее — падение; выше ${escaping} м/с — уход от клетки.`;
  }
  const { status, orbitClass, height, turns } = shot;
  if (status === 'impact') return 'Снаряд упал на мембрану';
  if (status === 'escaped') return 'Снаряд покинул клетку';
  if (orbitClass === 'orbit') {
    return `Орбита · высота ${height.toFixed(1)} м · виток ${Math.floor(turns) + 1}, ${Math.floor((turns % 1) * 100)}%`;
  }
  return `${orbitClass === 'escape' ? 'Уход от клетки' : 'Снаряд вернётся на мембрану'} · высота ${Math.round(height)} м`;
}

function threatOf(hub: HubReading): string {
  if (hub.suppressedFor !== null) return ` · АТАКИ ПОДАВЛЕНЫ ${Math.ceil(Math.max(0, hub.suppressedFor))} с`;
  if (hub.guardRushes) return ' · РЫВОК СТРАЖА: УЙДИ ВБОК';
  if (hub.injectionIn !== null) return ` · ВПРЫСК ${seconds(hub.injectionIn)} с`;
  if (hub.drillers > 0) return ' · СБЕЙ КАПСИДЫ';
  if (hub.guards > 0) return ' · СТРАЖ: ЖДИ ПАУЗУ ПОСЛЕ РЫВКА';
  return hub.actors > 0 ? ' · МАКРОФАГ НА БЕРЕГУ' : '';
}

function hubLine(hub: HubReading | null): string {
  if (!hub) return 'ДНК 100% · ВИРУСОВ 0';
  const dna = `ДНК ${Math.ceil(hub.dna)}%`;
  if (hub.cleared) return `${hub.id.startsWith('organelle-') ? 'ОРГАНЕЛЛА ОЧИЩЕНА' : 'БЕРЕГ ОТВОЁВАН'} · ${dna}`;
  return `${dna} · ВИРУСОВ ${hub.drillers}${threatOf(hub)}`;
}

function baseStage({ organelle, ground, shot, circularSpeed, captured, hub }: PanelReadings): PanelTexts {
  const clue = organelle?.isOpen ? 'Проход открыт. Можно проехать насквозь. C — сменить обзор.' : organelle?.clue;
  return {
    heading: organelle?.name ?? 'КЛЕТКА-ПЛАНЕТА',
    hint: clue ?? 'WASD — ехать · C — обзор · ПОЛЁТ / V — камера снаряда',
    terrain: terrainLine(ground),
    orbit: orbitLine(shot, circularSpeed),
    encounter: captured ? 'ЗАХВАТ · БЕЙ РОЗОВОЕ ЯДРО' : hubLine(hub),
    showsEncounter: captured || hub?.isAlarmed === true,
    danger: captured ? 'capture' : hub && hub.dna <= LOW_DNA ? 'critical' : 'normal',
    atReceptor: false,
    filmDanger: false,
    buttons: blankButtons(),
  };
}

function announce(panel: PanelTexts, text: string, danger: PanelTexts['danger']): void {
  panel.encounter = text;
  panel.danger = danger;
  panel.showsEncounter = true;
}

function isCritical({ showsEncounter, danger }: PanelTexts): boolean {
  return showsEncounter && danger === 'critical';
}

function show(shown: boolean, ...buttons: ButtonTexts[]): void {
  for (const button of buttons) button.shown = shown;
}

function activityStage(panel: PanelTexts, readings: PanelReadings): void {
  const { site, goal, captured, defendedDna, raiderFiresIn, receptor } = readings;
  show(site !== null && site.distance < CLOSE, panel.buttons.activity);
  if (!goal || captured) return;
  if (raiderFiresIn !== null) {
    announce(panel, `ТАНК ЦЕЛИТСЯ · ${seconds(raiderFiresIn)} С · УХОДИ С ЛИНИИ`, 'critical');
  } else if (!isCritical(panel) && (!panel.showsEncounter || defendedDna !== null)) {
    const danger = defendedDna !== null && defendedDna < LOW_DNA ? 'critical' : 'normal';
    announce(panel, `${goal.name} · ${goal.arrow} ${Math.ceil(goal.distance)} м · ${goal.goal}`, danger);
  }
  if (goal.distance < HEADING_REACH && receptor && receptor.distance > CLOSE) panel.heading = goal.name.toUpperCase();
}

function circulationStage(panel: PanelTexts, { circulation, captured }: PanelReadings): void {
  if (!circulation || captured || isCritical(panel)) return;
  announce(panel, circulation.text, 'normal');
  panel.heading = circulation.label;
  panel.hint = circulation.hint;
}

function tacticalStage(panel: PanelTexts, readings: PanelReadings): void {
  const { receptor, site, acid, captured, atp, capacity } = readings;
  const { buttons } = panel;
  const store = `ATP ${atp}/${capacity}`;
  const isClose = receptor !== null && receptor.distance < CLOSE;
  if (isClose) {
    Object.assign(panel, offerReceptor(buttons, receptor));
    announce(panel, `${store} · ${panel.encounter}`, panel.danger);
  } else panel.hint += ` · ${store}`;
  if (acid) {
    const lead = captured ? 'ЗАХВАТ · БЕЙ ЯДРО · ' : isClose ? `${store} · ` : '';
    const coming = `КИСЛОТА ЧЕРЕЗ ${seconds(acid.timeToBurst)} С · ВЫЕЗЖАЙ ИЗ КРУГА`;
    announce(panel, lead + (acid.phase === 'armed' ? coming : 'КИСЛОТА ПОД ГУСЕНИЦАМИ · ВЫЕЗЖАЙ'), 'critical');
  }
  const isAtSite = !isClose && site !== null && site.distance < CLOSE;
  if (isAtSite) Object.assign(panel, offerSite(buttons, site, atp, capacity));
  panel.atReceptor = isClose || isAtSite;
  show(!panel.atReceptor, buttons.sight, buttons.atlas, buttons.camera);
  panel.filmDanger = panel.showsEncounter && panel.danger !== 'normal';
}

function devourerStage(panel: PanelTexts, { devourer, captured }: PanelReadings): void {
  if (!devourer || captured) return;
  announce(panel, devourer.text, devourer.isTrapped ? 'capture' : 'normal');
  panel.heading = devourer.label;
  panel.hint = devourer.hint;
  if (!devourer.isTrapped) return;
  panel.atReceptor = false;
  show(false, ...Object.values(panel.buttons));
  show(true, panel.buttons.camera, panel.buttons.atlas);
}
