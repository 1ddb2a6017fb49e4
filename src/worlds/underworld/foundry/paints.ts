/** The foundry is soot, rust and brick; only what is to be shot, and fire, is bright. */
export const Paints = {
  iron: 0x4b555b,
  soot: 0x2c2f33,
  steel: 0x77868a,
  rust: 0x8a5339,
  darkRust: 0x5f3d30,
  brick: 0x7d4a39,
  concrete: 0x6f7370,
  ochre: 0xc0914a,
  cream: 0xd8ceb4,
  teal: 0x40696d,
  fire: 0xff6529,
  ember: 0xc4480c,
  cinder: 0x33221f,
} as const;
