import type { CameraDirector } from '../../../planet-trajectory';
import type { WorldEvent } from '../../surface/world-event';
import type { LivingPlanet } from '../living-planet';
import type { CellPlanetTraffic } from '../traffic/cell-planet-traffic';
import type { PlanetTargets } from './targets';

interface ReactingWorld extends LivingPlanet {
  readonly director: CameraDirector;
  readonly traffic: CellPlanetTraffic;
  readonly targetSearch: PlanetTargets;
}

const MESSAGES: Readonly<Record<string, string>> = {
  'devourer-captured': 'МАКРОФАГ ПРИНЯЛ ТЕБЯ ЗА ОБЕД. БЕЙ ЯНТАРНУЮ СТЕНКУ.',
  'devourer-breached': 'ПРОЛОМ ОТКРЫТ. ВЫЕЗЖАЙ ЧЕРЕЗ НЕГО.',
  'devourer-escaped': 'НЕ ПЕРЕВАРИЛ. +600',
};

/** The camera that has gone with a shell goes on with the load of the carrier that it burst. */
function followCargo(
  carrierId: WorldEvent['id'],
  { ctx, director, shotCamera, traffic, physics }: ReactingWorld,
): void {
  const round = shotCamera.shot?.round;
  if (!ctx.followEnabled() || director.followBlocked || !round || round.impact?.target !== carrierId) return;
  const ball = traffic.cargo.find(({ active, sourcePodId }) => active && sourcePodId === carrierId);
  if (ball) shotCamera.followCargo(ball, round.id, physics.elapsed);
}

/** What the world itself does about an event, before its managers hear of it. */
export function reactTo(event: WorldEvent, world: ReactingWorld): void {
  const { ctx, props, shotCamera, targetSearch } = world;
  targetSearch.forget();
  const message = MESSAGES[event.type];
  if (message) ctx.message(message);
  switch (event.type) {
    case 'pump-disabled':
    case 'devourer-colliders-changed':
    case 'interactables-colliders-changed':
      props.sync();
      break;
    case 'laser-charge-flash': {
      const flash = Number(event.index);
      ctx.tone(160 + 90 * flash, 220 + 130 * flash, 0.09, 0.09, 'sine');
      break;
    }
    case 'traffic-ruptured':
      followCargo(event.id, world);
      break;
    case 'traffic-cargo-impact':
    case 'traffic-cargo-landed':
      shotCamera.cargoContact({ cargoId: String(event.cargoId), position: event.contactPoint ?? event.position });
      break;
  }
}
