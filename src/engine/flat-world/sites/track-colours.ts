/** The wide map's ring. */
export const RING_COLOURS = { bed: 0x615951, rail: 0x7f8987, plate: 0xacb2a1 } as const;
export const BRIDGE_COLOURS = { deck: 0x8a8378, wall: 0x6f6a62, pier: 0x9a9288 } as const;
