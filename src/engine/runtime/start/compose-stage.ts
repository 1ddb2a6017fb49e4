import { Scene } from 'three';
import { createMeshKit } from '../../../models/kit/mesh-kit';
import { RoundModels } from '../../../models/rounds/round-model';
import { TankModels } from '../../../models/tanks/tank-models';
import { TankPaint } from '../../../models/tanks/tank-paint';
import { createRenderer, createSurfaceStage } from '../frame/drawing/surface-stage';
import { LoadingScreen } from '../layers/loading-screen';
import { WorldLayers } from '../layers/world-layers';
import type { FlatGame } from './flat-game';

/** What everything is drawn with, and the layer manager that knows which world is shown. */
export function composeStage(game: FlatGame): void {
  const { host, session } = game;
  const renderer = createRenderer(host, session.touchMode, session.mobileDevice);
  const scene = new Scene();
  scene.name = 'surface';
  const played = session.mode === 'operations' ? host.config.operation : undefined;
  game.layers = new WorldLayers(scene, new LoadingScreen(host.page, played));
  game.stage = createSurfaceStage(host, renderer, scene);
  game.kit = createMeshKit();
  game.tankPaint = new TankPaint(host.makeCanvas);
  game.tankModels = new TankModels(host.forms, game.tankPaint);
  game.roundModels = new RoundModels(host.makeCanvas);
  game.makeTankRig = (hull, turret, dark, model, skin) =>
    game.tankModels.buildTankModel(game.kit.meshKit, hull, turret, dark, model, skin);
}
