import type { WorldSupplies } from '../../contracts/world-supplies';
import { AirliftPanel } from '../../page/airlift-panel';
import { SurfaceApocalypseHost } from '../layers/apocalypse-host';
import { HelicopterReturn } from '../layers/helicopter-return';
import { SurfaceSeat } from '../layers/surface-seat';
import { WorldContexts } from '../layers/world-contexts';
import type { WorldLoaders } from '../layers/world-loaders';
import { WorldTravel } from '../layers/world-travel';
import type { FlatGame } from './flat-game';

/** The ways into the further worlds and back. */
export function composeTravel(game: FlatGame, loaders: WorldLoaders): void {
  const { host, session, stage, player, run, feed, physics, places, layers } = game;
  const { scene, camera, renderer } = stage;
  const seat = new SurfaceSeat(scene, player, game.aimMarks, () => physics.tank!);
  const supplies = worldSupplies(game);
  game.apocalypse = new SurfaceApocalypseHost(game, supplies, loaders.apocalypse);
  const airliftPanel = new AirliftPanel(host.page);
  game.helicopter = new HelicopterReturn(game, seat, airliftPanel);
  const contexts = new WorldContexts(game, { supplies, airliftPanel, loadApocalypse: loaders.apocalypse });
  game.travel = new WorldTravel({
    host,
    selectedWorld: session.selectedWorld,
    contentProfile: session.contentProfile,
    layers,
    loaders,
    contexts,
    renderer,
    camera,
    frame: game.frame,
    view: game.view,
    run,
    slots: game.slots,
    player,
    feed,
    journal: game.journal,
    places,
    protection: game.protection,
    sound: game.sound,
    seat,
    marks: game.aimMarks,
    helicopter: game.helicopter,
    apocalypse: game.apocalypse,
    gate: () => game.gate,
    resetInput: game.resetInput,
  });
}

function worldSupplies({ host, stage, kit, roundModels, tankPaint, journal }: FlatGame): WorldSupplies {
  const { page, events, now, after, viewport, makeCanvas, loadTexture, loadModel, forms } = host;
  const ofPage = { page, events, now, after, viewport, makeCanvas, loadTexture, loadModel };
  return {
    ...{ ...ofPage, forms, kit, roundModels, tankPaint, journal },
    sendShaders: (drawer, lampsToCome) => drawer.sendShaders(stage.renderer, stage.camera, lampsToCome),
  };
}
