/** Is told how long a named stage of a fixed step took, in ms. */
export type StageTimer = (stage: string, ms: number) => void;
