/**
 * Everything that moves on the flat map, in the order in which it moves within one step. The order is part of the game:
 * a round meets the world as it stands after the tank has driven, and the HUD tells what the whole step has led to.
 */
const ORDER = [
  'low gear',
  'gate',
  'apocalypse',
  'spawn protection',
  'body streaming',
  'set pieces drive',
  'site guards',
  'cableway',
  'tank',
  'chain impacts',
  'set pieces',
  'updatables',
  'fires',
  'laser',
  'rounds',
  'combat effects',
  'impact view',
  'debris',
  'particles and marks',
  'physics yard',
  'first minute',
  'replay capture',
  'operation',
  'yard tasks',
  'shock rings',
  'campaign waves',
  'aim preview',
  'hud',
  'climate',
  'contracts',
  'event panel',
] as const;

export type StageName = (typeof ORDER)[number];

/** Answers "stop" when the player has left the flat map and the rest of the step is void. */
export type StepStage = (dt: number) => unknown;

/** One fixed step of the flat map. */
export class SurfaceStep {
  private readonly stages: StepStage[];

  /** A stage that a map or a mode does not have is left out. */
  constructor(stages: Readonly<Partial<Record<StageName, StepStage>>>) {
    this.stages = ORDER.map((name) => stages[name]).filter((stage) => stage !== undefined);
  }

  readonly step = (dt: number): void => {
    for (const stage of this.stages) if (stage(dt) === 'stop') return;
  };
}
