import type { EventCard, EventTone } from '../../contracts/set-pieces';
import type { ArcadeWorld } from './set-piece-director';
import type { LaunchPhase } from './submarine/launch-timer';

/** Hit points of an untouched hull and hatch: the bars of the panel show shares. */
const HULL_HP = 240;
const HATCH_HP = 62;

type Words = readonly [title: string, hint: string, tone?: EventTone];

/** What the event panel says of the set pieces: the danger first, then the news, then the piece in focus. */
export function eventCard(arcade: ArcadeWorld): EventCard | null {
  if (!arcade.enabled) return null;
  const { message, time } = arcade;
  const danger = submarineCard(arcade) ?? torpedoCard(arcade);
  if (danger) return danger;
  const position = arcade.pointOf() ?? undefined;
  if (message && time < message.until) return { ...message, position };
  const words = position && focusWords(arcade);
  return words ? { title: words[0], hint: words[1], tone: words[2] ?? 'normal', position } : null;
}

function submarineCard({ sub }: ArcadeWorld): EventCard | undefined {
  if (!sub?.pending) return undefined;
  const { timer, hp, launcher } = sub;
  return {
    title: timer.phase === 'rising' ? 'АТОМОХОД ВСПЛЫВАЕТ' : 'РАЗБЕЙ КРАСНЫЙ ЛЮК',
    hint: `До запуска ${Math.ceil(timer.remaining)} с`,
    tone: 'boss',
    position: launcher.pos,
    hp: hp / HULL_HP,
    launcher: launcher.hp / HATCH_HP,
  };
}

function torpedoCard({ torpedoes: [torpedo] }: ArcadeWorld): EventCard | undefined {
  if (!torpedo) return undefined;
  const { fuse, pos } = torpedo;
  return {
    title: fuse === null ? 'ЗАРЯД В ВОДЕ' : 'ЗАРЯД НА БЕРЕГУ',
    hint:
      fuse === null
        ? 'Сбей торпеду. Отъезжай от берега!'
        : `До взрыва ${Math.ceil(fuse)} с · стреляй в красную торпеду!`,
    tone: 'danger',
    position: pos,
  };
}

function focusWords({ focus, train, sub }: ArcadeWorld): Words | undefined {
  switch (focus) {
    case 'train':
      return train?.cars.some(({ alive }) => alive)
        ? ['ПОЕЗД: БЕЙ СЦЕПКИ', 'Локомотив и сцепки — слабые места.']
        : ['СОСТАВ РАЗОБРАН', 'Остовы остаются тяжёлыми укрытиями.'];
    case 'rockfall':
      return ['ОБВАЛ: ВЫБЕЙ ПОДПОРКУ', 'Оранжевая подпорка держит камни.'];
    case 'submarine':
      return sub ? submarineWords(sub.timer.phase) : undefined;
    default:
      return undefined;
  }
}

/** Nothing once the torpedo has left: the boat that goes down then is no success. */
function submarineWords(phase: LaunchPhase): Words | undefined {
  if (phase === 'destroyed') return ['ФЛОТ ЗАКОНЧИЛСЯ', 'Разбитый корпус тонет. Берег снова твой.', 'boss'];
  if (phase === 'disarmed') return ['ЛЮК ЗАКОЛОЧЕН', 'Запуск отменён. Дачный флот уходит на дно.', 'boss'];
  return undefined;
}
