import type { TextStore } from '../../../store/safe-storage';
import { isFiniteNumber, type MissionObjective } from './mission-objective';

/** Remembers which missions of which maps have been paid for. */
export class MissionClaims {
  /** Holds for the page's life when the store does not. */
  private readonly claimedKeys = new Set<string>();

  constructor(private readonly storage: TextStore) {}

  /** None without a map code or a profile. */
  key({ scenario, profile, seed }: Pick<MissionObjective, 'scenario' | 'profile' | 'seed'>): string | undefined {
    if (!isFiniteNumber(seed) || !profile) return undefined;
    return `tank_world_mission_v1:${scenario}:${encodeURIComponent(profile)}:${seed}`;
  }

  claimed(key: string | undefined): boolean {
    return key !== undefined && (this.claimedKeys.has(key) || this.storage.getItem(key) === 'done');
  }

  /** True when nobody claimed the key before. */
  claim(key: string | undefined): boolean {
    if (key === undefined || this.claimed(key)) return false;
    this.claimedKeys.add(key);
    this.storage.setItem(key, 'done');
    return true;
  }
}
