import { isMapId, WorldTable } from '../catalogues/maps';
import { OperationTable } from '../catalogues/operations';
import { type RunRecord, readRunRecords } from '../store/run-records';
import type { TextStore } from '../store/safe-storage';
import { pageElement } from './page-element';

export function runTitle({ mode, operation, victory, wave }: RunRecord): string {
  switch (mode) {
    case 'operations':
      return `${OperationTable.find(({ id }) => id === operation)?.title ?? 'Операция'} ${victory ? '✓' : '×'}`;
    case 'contracts':
      return victory ? 'Корвант разобран' : 'Контракты завершены';
    case 'tasks':
      return victory ? 'Задачки пройдены' : 'Задачки завершены';
    default:
      return `${victory ? 'Победа' : 'Операция завершена'} · волна ${wave}`;
  }
}

export function runDetails({ date, seed, world }: RunRecord): string {
  const day = new Date(date).toLocaleDateString('ru-RU');
  const map = world && isMapId(world) ? ` · ${WorldTable[world].name}` : '';
  return `${day} · карта ${seed}${map}`;
}

/** Fills the results dialog with the runs kept on this device, newest first. */
export function renderRunList(store: TextStore): void {
  const list = pageElement('run-list');
  const runs = readRunRecords(store);
  list.replaceChildren(...runs.map(runEntry));
  if (runs.length > 0) return;
  const empty = document.createElement('p');
  empty.textContent = 'Здесь появятся завершённые операции. Первый рекорд ещё впереди.';
  list.append(empty);
}

function runEntry(run: RunRecord): HTMLElement {
  const entry = document.createElement('article');
  entry.className = 'run';
  const part = (tag: string, text: string): void => {
    const element = document.createElement(tag);
    element.textContent = text;
    entry.append(element);
  };
  part('span', runTitle(run));
  part('b', String(run.score));
  part('small', runDetails(run));
  return entry;
}
