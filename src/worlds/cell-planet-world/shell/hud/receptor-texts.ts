/** What the panel offers at a receptor or an activity site. */

import type { MetabolismOutcome } from '../../surface/organelles/cell-planet-metabolism';
import { RECEPTOR, REPAIR } from '../frontier/receptor-actions';
import type { ActionReading, ReceptorReading, SiteReading } from './panel-readings';
import type { ReceptorAction } from './planet-page';

interface ButtonTexts {
  caption: string;
  shown: boolean;
  disabled: boolean;
  title?: string;
}

export type PanelButtons = Record<'sight' | 'atlas' | 'activity' | ReceptorAction | 'camera', ButtonTexts>;

/** In the order of preference. */
const ACTIONS = ['harvest', 'suppress', 'repair'] as const;
const VERBS: Record<ReceptorAction, string> = { harvest: 'забрать ATP', suppress: 'подавить атаки', repair: 'ремонт' };

export function blankButtons(): PanelButtons {
  const view = (caption: string): ButtonTexts => ({ caption, shown: true, disabled: false });
  const action = (caption: string, title?: string): ButtonTexts => ({ caption, shown: false, disabled: true, title });
  return {
    sight: view('Орбитальный прицел · O'),
    atlas: view('С орбиты · M'),
    activity: action('Забрать ATP · E'),
    suppress: action('Пульс · 1 ATP', 'Остановить атаки местных врагов на 5 секунд'),
    repair: action('Ремонт · 2 ATP', 'Восстановить до 24 HP корпуса и 8% местной ДНК'),
    harvest: action('Забрать ATP', 'Забрать конечный запас очищенной органеллы'),
    camera: view('Обзор клетки'),
  };
}

export function preferredAction(receptor: Pick<ReceptorReading, 'actions'> | null): ReceptorAction {
  return ACTIONS.find((action) => receptor?.actions[action].available) ?? 'suppress';
}

/** For the feed. */
export function outcomeText(outcome: MetabolismOutcome): string {
  if (!outcome.ok) return outcome.message ?? 'ПОДЪЕДЬ И ОСТАНОВИСЬ У РЕЦЕПТОРА.';
  if (outcome.action === 'suppress') return 'СИГНАЛ СБИТ. ПЯТЬ СЕКУНД НА МАНЁВР.';
  if (outcome.action === 'harvest') return `ПОЛУЧЕНО ${outcome.amount} ATP.`;
  const { modules, hp, dna } = outcome;
  return `${modules ? 'УЗЛЫ ВОССТАНОВЛЕНЫ. ' : ''}КОРПУС +${Math.round(hp)} · ДНК +${Math.round(dna)}%.`;
}

/** Nothing where the usual one holds. */
function captionOf(action: ReceptorAction, { reason, amount = 0, cooldown = 0 }: ActionReading): string | undefined {
  const byReason: Record<ReceptorAction, Record<string, string>> = {
    harvest: { locked: 'Зачисти узел', empty: 'Запас пуст', full: 'ATP полон' },
    suppress: { cooldown: `Пульс · ${Math.ceil(cooldown)} с`, wave: 'Врагов нет' },
    repair: { healthy: 'Ремонт не нужен' },
  };
  return byReason[action][reason ?? ''] ?? (action === 'harvest' ? `Забрать +${amount} ATP` : undefined);
}

export function offerReceptor(buttons: PanelButtons, receptor: ReceptorReading): { heading: string; hint: string } {
  const { name, distance, range, actions } = receptor;
  for (const action of ACTIONS) {
    const { caption, title } = buttons[action];
    const reading = actions[action];
    const texts = { caption: captionOf(action, reading) ?? caption, title: reading.message || title };
    buttons[action] = { ...texts, shown: true, disabled: !reading.available };
  }
  const preferred = preferredAction(receptor);
  const { available, message } = actions[preferred];
  const offer = available ? `E — ${VERBS[preferred]}. C — обзор.` : message || 'Выбери действие.';
  const hint = distance <= range ? offer : `${Math.ceil(distance)} м · подъедь ближе и остановись.`;
  return { heading: `РЕЦЕПТОР · ${name}`, hint };
}

export function offerSite(
  buttons: PanelButtons,
  { name, distance, cleared, reserve, needsRepair }: SiteReading,
  atp: number,
  capacity: number,
): { heading: string; hint: string } {
  const refusal = !cleared ? 'Освободи участок' : reserve <= 0 ? 'Запас собран' : atp >= capacity ? 'ATP полон' : null;
  const caption = refusal ?? `Забрать +${Math.min(reserve, capacity - atp)} ATP · E`;
  buttons.activity = { caption, shown: true, disabled: refusal !== null };
  buttons.repair.shown = true;
  buttons.repair.disabled = atp < REPAIR.cost || !needsRepair;
  const offer = 'Остановись. Можно забрать энергию или починить танк.';
  return {
    heading: `РЕЦЕПТОР · ${name}`,
    hint: distance <= RECEPTOR.reach ? offer : `${Math.ceil(distance)} м · подъедь к рецептору.`,
  };
}
