declare module 'three/addons/libs/meshopt_simplifier.module.js' {
  export const MeshoptSimplifier: {
    ready: Promise<void>;
    /** Answers the corners that are kept, and the error made. */
    simplify(
      corners: Uint32Array,
      positions: Float32Array,
      stride: number,
      wantedCorners: number,
      largestError: number,
      flags?: 'Regularize'[],
    ): [Uint32Array, number];
  };
}
