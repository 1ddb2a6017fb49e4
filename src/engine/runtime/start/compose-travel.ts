import type { WorldSupplies } from '../../contracts/world-supplies';
import { findTankStart } from '../../flat-world/sites/safe-tank-start';
import { AirliftPanel } from '../../page/airlift-panel';
import { Airlift } from '../../structures/aircraft/airlift';
import { SurfaceApocalypseHost } from '../layers/apocalypse-host';
import { HelicopterReturn } from '../layers/helicopter-return';
import { SurfaceSeat } from '../layers/surface-seat';
import { WorldContexts } from '../layers/world-contexts';
import type { WorldLoaders } from '../layers/world-loaders';
import { WorldTravel } from '../layers/world-travel';
import type { FlatGame } from './flat-game';

/** The ways into the further worlds and back. */
export function composeTravel(game: FlatGame, loaders: WorldLoaders): void {
  const { host, session, stage, player, run, feed, physics, terrain, places, layers } = game;
  const { scene, camera, renderer } = stage;
  const seat = new SurfaceSeat(scene, player, game.aimMarks, () => physics.tank!);
  const supplies = worldSupplies(game);
  game.apocalypse = new SurfaceApocalypseHost({
    battle: game.battle,
    contexts: game.contexts,
    places,
    ground: { terrain, faces: terrain.faces, microdetails: game.microdetails, view: game.view },
    journal: game.journal,
    load: loaders.apocalypse,
    supplies,
    plumes: game.plumes,
    seed: session.seed,
    fractureActor: (actor, options) => game.fractureActor(actor, options),
    warmup: (samples) => game.drawer.warmupWithNextFrame(samples),
  });
  const airliftPanel = new AirliftPanel(host.page);
  game.helicopter = new HelicopterReturn({
    scene,
    physics,
    terrain,
    touchMode: session.touchMode,
    player,
    input: game.input,
    run,
    slots: game.slots,
    feed,
    aim: game.aim,
    placement: game.placement,
    findStart: findTankStart,
    seat,
    apocalypse: game.apocalypse,
    makeAirlift: (context, carrier) => new Airlift(context, carrier, airliftPanel),
  });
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
