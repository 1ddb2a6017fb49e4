import type { TankPhysics } from '../../contracts/tank-physics';

/** The low gear's request and its one clock go along from one world's physics to the next. */
export function transferCrawlState(from: TankPhysics, to: TankPhysics): TankPhysics {
  if (from === to) return to;
  const { crawlRequested, recoveryCharge } = from;
  const { remaining, cooldown, active } = recoveryCharge;
  // Switching off stops the clock, so what it showed is put back afterwards.
  from.setCrawl(false);
  from.cancelCrawl?.('world-transfer');
  Object.assign(recoveryCharge, { remaining, cooldown, active });
  to.recoveryCharge = recoveryCharge;
  to.setCrawl(crawlRequested);
  return to;
}

/** Knows which world holds the low gear now. */
export class CrawlCarrier {
  constructor(private holder: TankPhysics) {}

  into<Physics extends TankPhysics>(physics: Physics): Physics {
    this.holder = transferCrawlState(this.holder, physics);
    return physics;
  }
}
