export type BossPhase = 'emerging' | 'attacking' | 'roaring' | 'slam' | 'staggered' | 'defeated';

/** What he does when his clocks say so. */
export interface BossActs {
  enrage(): void;
  roar(): void;
  windUp(): void;
  volley(): void;
  slam(): void;
}

/** Seconds of his life. */
export const RISING_TIME = 5;
const FIRST_ATTACK = 7;
/** Seconds of a cycle, which begins with the roar and ends with the slam. */
export const CYCLE = { calm: 8, raging: 6.5, heartOpen: 2.6, volleyAt: 3.4, slamTime: 1.3 };
/** s */
const STAGGER_TIME = 1;
const HURT_TIME = 0.2;

/** The rhythm of the fight. */
export class BossClocks {
  /** Seconds alive, and seconds into the cycle. */
  clock = 0;
  attackClock = 0;
  /** Roars so far. */
  attackCount = 0;
  phase: BossPhase = 'emerging';
  exposed = false;
  rage = false;
  /** Seconds left. */
  stagger = 0;
  hurtClock = 0;
  cancelVolley = false;

  /** `health` is the share of his hit points that is left. */
  step(dt: number, health: number, acts: BossActs): void {
    let before = this.attackClock;
    this.clock += dt;
    this.attackClock += dt;
    this.hurtClock = Math.max(0, this.hurtClock - dt);
    this.stagger = Math.max(0, this.stagger - dt);
    if (health < 0.5 && !this.rage) acts.enrage();
    this.rage = health < 0.5;

    const cycle = this.rage ? CYCLE.raging : CYCLE.calm;
    const slamAt = cycle - CYCLE.slamTime;
    const hasRisen = this.clock > RISING_TIME;
    if (hasRisen && this.attackClock >= cycle) {
      this.attackClock = before = 0;
      this.cancelVolley = false;
      this.attackCount++;
      acts.roar();
    }
    const now = this.attackClock;
    this.exposed = hasRisen && now < CYCLE.heartOpen;
    this.phase = this.phaseNow(slamAt);
    if (hasRisen && crosses(before, now, CYCLE.heartOpen)) acts.windUp();
    if (this.clock <= FIRST_ATTACK) return;
    if (!this.cancelVolley && this.stagger === 0 && crosses(before, now, CYCLE.volleyAt)) acts.volley();
    if (crosses(before, now, slamAt)) acts.slam();
  }

  flinch(isHeartHit: boolean): void {
    this.hurtClock = HURT_TIME;
    if (!isHeartHit) return;
    this.stagger = STAGGER_TIME;
    this.cancelVolley = true;
  }

  private phaseNow(slamAt: number): BossPhase {
    if (this.clock < RISING_TIME) return 'emerging';
    if (this.stagger > 0) return 'staggered';
    if (this.exposed) return 'roaring';
    return this.attackClock > slamAt ? 'slam' : 'attacking';
  }
}

function crosses(before: number, now: number, mark: number): boolean {
  return before <= mark && now > mark;
}
