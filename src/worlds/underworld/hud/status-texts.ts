/** What the status panel goes by. */
interface CaveStatus {
  isFlying: boolean;
  /** Furnaces that still burn. */
  remaining: number;
  isCooled: boolean;
  isAtDock: boolean;
  /** Of the tank, m. */
  height: number;
}

const FURNACES = 3;
/** Above this the tank is on the spiral, m. */
const UPPER_LEVELS = 12;

export function statusTitle({ isFlying, remaining, isCooled }: CaveStatus): string {
  if (isFlying) return 'ВЕРТОЛЁТ-ПОГРУЗЧИК / ПОДЪЁМ';
  if (remaining > 0) return `НИЖНИЙ ПЕРЕДЕЛ · ПЕЧИ ${FURNACES - remaining}/${FURNACES}`;
  return isCooled ? 'ДОК ОТКРЫТ · ВЕРТОЛЁТ-ПОГРУЗЧИК' : 'ДОК ЖДЁТ · ОСТУДИ ЛАВУ';
}

export function statusDetail({ isFlying, remaining, isCooled, isAtDock, height }: CaveStatus): string {
  if (isFlying) return 'Танк на четырёх стропах. Курс — дневной свет.';
  if (remaining === 0 && !isCooled) {
    return 'Сбей голубой затвор шлюза и дождись застывания переправы. После этого можно крепить танк.';
  }
  if (height > UPPER_LEVELS) {
    const level = 5 * Math.round(height / 5);
    return `Горизонт +${level} м. Спираль ведёт выше; мосты — в боковые выработки. Голубые панели запускают горную технику.`;
  }
  if (remaining > 0) return 'Три печи держат док. За водопадом — спираль к верхним ярусам и рудным пещерам.';
  if (isAtDock) return 'Остановись под вертолётом. E или кнопка — закрепить груз.';
  return 'Пересекай лаву по перемычке с лампами. Погрузчик ждёт на площадке у дальней стены.';
}
