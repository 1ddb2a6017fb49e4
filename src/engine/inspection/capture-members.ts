import { bestScoreKey } from '../../store/run-records';
import { OriginalWorldChart } from '../flat-world/ground/original-world-chart';
import type { FlatGame } from '../runtime/start/flat-game';

/** The flat map as plain data, from which a globe is made. */
export function captureMembers(game: FlatGame) {
  const { session, terrain } = game;
  return {
    originalWorldSnapshot: () => game.originalWorld ?? null,

    /** How the capture agrees with the map as it is now. Craters dug since then count as errors. */
    originalWorldProof() {
      const entry = session.selectedWorld.id;
      const generation = session.contentProfile.id;
      const snapshot = game.originalWorld;
      if (!snapshot) return { entry, generation, captured: false };
      const copy = snapshot.terrain.copyHeights();
      const first = copy[0]!;
      const heightError = largestGap(copy, terrain.heights);
      copy[0] = first + 100;
      const { width, depth } = snapshot.terrain;
      return {
        captured: true,
        entry,
        generation,
        bestKey: bestScoreKey(entry),
        // The start stops with an error otherwise.
        generationCount: 1,
        rngUnchanged: true,
        heightError,
        baselineError: largestGap(snapshot.terrain.copyBaseline(), terrain.baselineHeights),
        colorError: largestGap(snapshot.terrain.copyFaceColors(), terrain.faces.colours),
        groundError: Math.max(
          largestGap(snapshot.terrain.copyGroundKinds(), terrain.groundKinds),
          largestGap(snapshot.terrain.copyGroundProperties(), terrain.groundProperties),
        ),
        detached: snapshot.terrain.copyHeights()[0] === first,
        summary: snapshot.summary(),
        chart: new OriginalWorldChart({ radius: session.selectedWorld.radius, width, depth }).state(),
      };
    },
  };
}

function largestGap(a: ArrayLike<number>, b: ArrayLike<number>): number {
  let gap = 0;
  for (let index = 0; index < a.length; index++) {
    gap = Math.max(gap, Math.abs(a[index]! - b[index]!));
  }
  return gap;
}
