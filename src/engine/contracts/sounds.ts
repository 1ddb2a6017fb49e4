/** The one synthesiser: silent before the first start of play. Distances in m, times in s, frequencies in Hz. */
export interface Sounds {
  /** Filtered noise. */
  n(seconds: number, from: number, to: number, gain: number, filter?: BiquadFilterType): void;
  /** One sweeping oscillator. */
  tone(from: number, to: number, seconds: number, gain: number, wave?: OscillatorType): void;
  /** Loudness 0..1 at a distance. */
  att(distance: number): number;
  boom(distance: number, size: number): void;
  shot(): void;
  hit(distance: number): void;
  crack(distance: number): void;
  click(): void;
  drone(speed: number, alive: boolean): void;
}
