import { qualityIndex } from '../../../catalogues/quality-levels';
import { ValueNoise } from '../../../math/noise';
import { GameplayRandom } from '../../../math/random-streams';
import { createRuntimeJournal } from '../../../store/runtime-journal';
import { drySoil, GroundExposure } from '../../combat/tank/ground-exposure';
import { SpawnProtection } from '../../combat/tank/spawn-protection';
import { ShotOrbit } from '../../rendering/cameras/shot-orbit';
import { ReplayRecorder } from '../../rendering/replay/replay-recorder';
import { createInputState, createViewState } from '../control/input-state';
import { createFrameState } from '../frame/frame-state';
import { graphicsInfo } from '../frame/graphics-info';
import { SlowDeviceMonitor } from '../frame/slow-device-monitor';
import { FirstMinute } from '../missions/first-minute';
import { createHostility } from '../run/hostility';
import { createLoadout } from '../state/loadout';
import { Scoreboard } from '../state/scoreboard';
import { WorldRecording } from '../state/world-recording';
import type { FlatGame } from './flat-game';
import { readSession } from './session';

/** What is known before anything is drawn. The map's random stream begins here. */
export function composeSession(game: FlatGame): void {
  const { host } = game;
  const { config } = host;
  game.session = readSession(host);
  const { session } = game;
  game.slowDevice = new SlowDeviceMonitor();
  game.recording = new WorldRecording(session.arcadeGlobeMap);
  game.protection = new SpawnProtection();
  game.hostile = createHostility(game);
  game.score = new Scoreboard();
  game.firstMinute = config.firstMinute ? new FirstMinute(game) : undefined;
  game.shotOrbit = new ShotOrbit();
  game.replay = new ReplayRecorder({ capacity: session.touchMode ? 256 : 320 });
  game.loadout = createLoadout(config);
  game.input = createInputState(host.device, session.touchMode);
  game.view = createViewState();
  game.quality = { level: qualityIndex(config.quality) };
  game.frame = createFrameState();
  game.exposure = new GroundExposure();
  game.soil = drySoil('');
  game.random = new GameplayRandom(session.seed);
  game.journal = createRuntimeJournal(host.storage, () => journalContext(game), {
    events: host.events,
    version: () => host.version(),
    now: () => host.clock(),
  });
  game.noise = new ValueNoise(game.random.range(-500, 500));
}

/** What a failure's entry tells of the game; the battle joins in once there is one. */
function journalContext(game: FlatGame): Record<string, unknown> {
  const { session, loadout, host } = game;
  const choice = {
    seed: session.seed,
    world: session.selectedWorld.id,
    mode: session.mode,
    ammo: loadout.ammo,
    godMode: host.config.godMode === true,
  };
  if (!game.ready) return choice;
  return {
    ...choice,
    wave: game.waves.wave,
    position: game.player.pos.toArray(),
    bodies: game.physics.world.bodies.length,
    graphics: graphicsInfo(game),
  };
}
