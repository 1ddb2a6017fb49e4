import { vi } from 'vitest';
import type { FlatGame } from '../../src/engine/runtime/start/flat-game';

type Scale = readonly (readonly [word: string, below: number])[];

const PITCH: Scale = [
  ['rumbling', 100],
  ['deep', 250],
  ['middle', 700],
  ['high', 2000],
  ['hissing', Infinity],
];
/** Words for the usual are left out. */
const LOUDNESS: Scale = [
  ['faint', 0.06],
  ['soft', 0.2],
  ['', 0.45],
  ['loud', Infinity],
];
const LENGTH: Scale = [
  ['short', 0.2],
  ['', 0.8],
  ['long', Infinity],
];

const say = (value: number, scale: Scale): string => scale.find(([, below]) => value < below)![0];

/** One voice of a sound in words, by which a player would tell it from others. `wave`: what it is made of, if known. */
export function describeVoice(seconds: number, from: number, to: number, gain: number, wave = ''): string {
  const words = [say(gain, LOUDNESS), say(seconds, LENGTH), wave, `${say(from, PITCH)} to ${say(to, PITCH)}`];
  return words.filter((word) => word !== '').join(' ');
}

/** Whatever a game plays from now on, also on a device without sound. Answers the voices since the last call. */
export function noteVoices({ sound }: FlatGame): () => string[] {
  const voices = new Set<string>();
  const [noise, tone] = [sound.n.bind(sound), sound.tone.bind(sound)];
  vi.spyOn(sound, 'n').mockImplementation((...heard) => {
    voices.add(describeVoice(heard[0], heard[1], heard[2], heard[3]));
    noise(...heard);
  });
  vi.spyOn(sound, 'tone').mockImplementation((...heard) => {
    voices.add(describeVoice(heard[2], heard[0], heard[1], heard[3]));
    tone(...heard);
  });
  return () => {
    const heard = [...voices];
    voices.clear();
    return heard;
  };
}
