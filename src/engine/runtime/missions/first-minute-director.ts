type FirstMinutePhase = 'ready' | 'aim' | 'falling' | 'saved' | 'launched';

export type FirstMinuteChoice = 'support' | 'generator' | 'fuel';

/** The neighbour's spaceport, read afresh each step. */
export interface FirstMinuteSnapshot {
  /** Fired by the player in this run. */
  shots: number;
  /** The tower's feet that still stand, of two. */
  towerSupports: number;
  /** Height of the tower's own up axis: 1 upright, 0 lying. */
  towerUp: number;
  rocketPhase: string;
  /** s */
  countdown: number;
  rocketCore: boolean;
}

export interface FirstMinuteState {
  phase: FirstMinutePhase;
  elapsed: number;
  /** Seconds until the rocket starts. */
  remaining: number;
  target: FirstMinuteChoice;
  title: string;
  line: string;
  symbol: string;
}

type Card = Pick<FirstMinuteState, 'title' | 'line' | 'symbol'>;

const COUNTDOWN = 60;
const FEET = 2;
/** How long a won run waits for the tower to come down on the rocket, s. */
const LONGEST_FALL = 6;

const aimLines: Record<FirstMinuteChoice, string> = {
  support: 'Выбей опору. Девять тонн сами уронят ракету.',
  generator: 'Жёлтый генератор питает старт. Выбей двигатель — запуск остановится.',
  fuel: 'Бензовоз кормит ракету. Попади в бак, держись дальше от огня.',
};

/** Tells a fresh player in a few lines how to keep the neighbour's rocket on the ground. */
export class FirstMinuteDirector {
  elapsed = 0;
  phase: FirstMinutePhase = 'ready';
  target: FirstMinuteChoice = 'support';
  last?: FirstMinuteSnapshot;
  /** The store knows that the tutorial was finished. */
  recorded = false;
  /** `elapsed` at the moment of the win. */
  private wonAt?: number;

  get won(): boolean {
    return this.wonAt !== undefined;
  }

  /** The run is won, but the player has yet to see what the radio told him to watch. */
  get holdsTheEnd(): boolean {
    return this.won && this.phase === 'falling';
  }

  begin(): void {
    if (this.phase === 'ready') this.phase = 'aim';
  }

  /** Unknown targets are ignored. */
  choose(target: string): void {
    if (Object.hasOwn(aimLines, target)) this.target = target as FirstMinuteChoice;
  }

  update(dt: number, snapshot: FirstMinuteSnapshot): void {
    if (this.phase === 'ready') return;
    this.elapsed += dt;
    this.last = snapshot;
    if (this.phase === 'saved') return;
    const phase = phaseOf(snapshot);
    if (phase === 'saved') this.wonAt ??= this.elapsed;
    if (this.wonAt === undefined) {
      this.phase = phase;
      return;
    }
    const isFalling = snapshot.towerSupports < FEET && snapshot.rocketPhase !== 'wreck';
    this.phase = isFalling && this.elapsed - this.wonAt < LONGEST_FALL ? 'falling' : 'saved';
  }

  state(): FirstMinuteState {
    const { phase, elapsed, target } = this;
    return { phase, elapsed, remaining: this.last?.countdown ?? COUNTDOWN, target, ...this.card() };
  }

  private card(): Card {
    switch (this.phase) {
      case 'falling':
        return {
          title: 'Теперь работает масса',
          line: 'Опора ушла. Башня падает своим весом — смотри на ракету.',
          symbol: '↓',
        };
      case 'saved':
        return {
          title: 'Картошка остаётся на Земле',
          line:
            (this.last?.towerSupports ?? FEET) < FEET
              ? 'Башня передала ракете девять тонн возражений.'
              : 'Питание или горючее пропало. Соседский космос отменён.',
          symbol: '✓',
        };
      case 'launched':
        return {
          title: 'Сосед всё-таки улетел',
          line: 'Следующий раз бей по опоре, генератору или баку. Корвант можно повторить.',
          symbol: '↑',
        };
      default:
        return { title: this.greeting(), line: this.aimLine(), symbol: '!' };
    }
  }

  private greeting(): string {
    return this.phase === 'aim' && this.elapsed < 6 ? 'Карась на связи' : 'Соседу отменить космос';
  }

  private aimLine(): string {
    const line = aimLines[this.target];
    if (this.phase !== 'aim' || this.target !== 'support') return line;
    if ((this.last?.shots ?? 0) > 0) return 'Опоры ещё держат. Бей в оранжевый низ башни; фугас тоже поможет.';
    return this.elapsed > 12 ? `${line} Цель отмечена кольцом.` : line;
  }
}

function phaseOf({ rocketPhase, rocketCore, towerSupports }: FirstMinuteSnapshot): FirstMinutePhase {
  if (rocketPhase === 'aborted' || rocketPhase === 'falling' || rocketPhase === 'wreck' || !rocketCore) return 'saved';
  if (rocketPhase === 'launch' || rocketPhase === 'departed') return 'launched';
  return towerSupports < FEET ? 'falling' : 'aim';
}
