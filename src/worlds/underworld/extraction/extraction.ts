import { Body } from 'cannon-es';
import { Vector3 } from 'three';
import type { AirliftControl, HelicopterCarrier } from '../../../engine/contracts/sub-world';
import { type Posable, restBody, updateSlingCables } from '../../../engine/library';
import { lerp, smoothRamp } from '../../../math/scalars';
import { areCloserThan, toTriple } from '../../../math/vectors';
import type { CaveGround } from '../cave-ground';
import { type FlightPhase, type FlightPose, helicopterFlightPose, PAD_HEIGHT } from './flight-pose';
import { buildHelicopter } from './helicopter';
import { buildLandingPad } from './landing-pad';

export interface ExtractionFlight {
  /** Seconds since the hook-up, and the tank's yaw then. */
  time: number;
  readonly yaw: number;
  phase: FlightPhase;
}

const HOOK_REACH = 16; // m
const HOOK_SPEED = 1.5; // m/s
/** From the helicopter's reference point down to the tank's body, m. */
const SLING = 7.85;
/** rad/s */
const IDLING = { rotor: 7, tail: 10 };
const FLYING = { rotor: 31, tail: 40 };
/** In the shaft the camera stands here from the tank, m. */
const SHAFT_VIEW = new Vector3(14, 14, 20);
/** The chase camera would sit in the tail boom: from this distance on, over this way, it comes down to this height; m. */
const DUCK = { from: 36, over: 16, height: 8 };

/** The way home: the helicopter hooks the tank at the dock and carries it up the shaft. */
export class Extraction implements Posable, AirliftControl {
  readonly carrier: HelicopterCarrier = buildHelicopter();
  flight: ExtractionFlight | null = null;
  /** The flight has handed the tank to the surface. */
  returned = false;
  /** The gun is the player's all the way. */
  userAimed = true;
  private readonly dock: Vector3;
  /** How far the frame that is being drawn lies before the last step, s. */
  private lag = 0;

  /** The dock opens when the furnaces are out and the causeway stands. */
  constructor(
    private readonly cave: CaveGround,
    private readonly isDockOpen: () => boolean,
  ) {
    const { dock } = cave.layout;
    this.dock = new Vector3(dock.x, 0, dock.z);
    cave.scene.add(buildLandingPad(dock));
    this.park();
  }

  /** Takes helicopter and cables back from wherever they were lent, onto the pad. */
  park(): void {
    const { heli, cables } = this.carrier;
    this.cave.scene.add(heli, cables);
    heli.visible = true;
    heli.position.set(this.dock.x, PAD_HEIGHT, this.dock.z);
    heli.rotation.set(0, 0, 0);
    cables.visible = false;
    this.returned = false;
  }

  get active(): boolean {
    return this.flight !== null;
  }

  /** There is no ground to land on in the shaft. */
  land(): false {
    return false;
  }

  isAtDock(): boolean {
    return areCloserThan(this.cave.ctx.player.pos, this.dock, HOOK_REACH);
  }

  canExtract(): boolean {
    const { alive, sp } = this.cave.ctx.player;
    return !this.flight && alive && Math.abs(sp) <= HOOK_SPEED && this.isAtDock() && this.isDockOpen();
  }

  /** Refuses silently: the HUD tells what is missing. */
  extract(): boolean {
    if (!this.canExtract()) return false;
    const { ctx, driver } = this.cave;
    this.flight = { time: 0, yaw: ctx.player.yaw, phase: 'lift' };
    // It keeps its mass: the tracks still reckon with it while they touch the ground.
    driver.tank.type = Body.KINEMATIC;
    this.carrier.cables.visible = true;
    ctx.slots.carrier = this;
    ctx.resetControls();
    ctx.message('ГРУЗ ЗАКРЕПЛЁН. ПОДНИМАЕМСЯ.');
    return true;
  }

  /** Ends a flight, if there is one; the helicopter and its cables stay as they are. */
  stow(): void {
    const { tank } = this.cave.driver;
    this.flight = null;
    tank.type = Body.DYNAMIC;
    tank.wakeUp();
  }

  /** The tank falls. */
  drop(): void {
    this.stow();
    this.carrier.cables.visible = false;
  }

  turnRotors(dt: number): void {
    const { rotor, tail } = this.flight ? FLYING : IDLING;
    this.carrier.rotor.rotation.y += rotor * dt;
    this.carrier.tailRotor.rotation.x += tail * dt;
  }

  updateFlight(flight: ExtractionFlight, dt: number): void {
    const { ctx, driver } = this.cave;
    const { carrier } = this;
    flight.time += dt;
    const { x, y, z, yaw, phase, done } = this.placeHelicopter(flight, flight.time);
    flight.phase = phase;
    carrier.heading = yaw;
    restBody(driver.tank, x, y - SLING, z, carrier.heli.quaternion);
    driver.syncTank();
    updateSlingCables(carrier, ctx.player.t.g);
    if (!done || this.returned) return;
    this.returned = true;
    ctx.exit(carrier);
  }

  /** The carried tank has no velocity by which the scene drawer could take it back: it goes with the helicopter. */
  pose(lag: number): void {
    const { flight, carrier } = this;
    const { g } = this.cave.ctx.player.t;
    this.lag = lag;
    this.turnRotors(-lag);
    if (!flight) return;
    if (flight.time > lag) {
      g.position.sub(carrier.heli.position);
      this.placeHelicopter(flight, flight.time - lag);
      g.position.add(carrier.heli.position);
      g.quaternion.copy(carrier.heli.quaternion);
    }
    updateSlingCables(carrier, g);
  }

  release(): void {
    const { flight, lag } = this;
    this.turnRotors(lag);
    if (flight && flight.time > lag) this.placeHelicopter(flight, flight.time);
  }

  /** In the shaft the camera sees helicopter and tank, unless the player aims; near them it ducks under the tail. */
  readonly stageCamera = (place: Vector3, gaze: Vector3): void => {
    const { ctx } = this.cave;
    const tank = ctx.player.t.g.position;
    const helicopter = this.carrier.heli.position;
    if (this.flight?.phase === 'shaft' && !ctx.aimActive()) {
      place.addVectors(tank, SHAFT_VIEW);
      gaze.copy(helicopter);
      return;
    }
    const nearness = smoothRamp((DUCK.from - tank.distanceTo(helicopter)) / DUCK.over);
    place.y = lerp(place.y, Math.min(place.y, tank.y + DUCK.height), nearness);
  };

  state() {
    if (!this.flight) return null;
    const { ctx, layout } = this.cave;
    const { time, phase } = this.flight;
    const { uuid, position } = this.carrier.heli;
    return {
      time,
      phase,
      shaft: layout.shaft,
      helicopter: uuid,
      position: toTriple(position),
      cargo: toTriple(ctx.player.pos),
    };
  }

  private placeHelicopter({ yaw }: ExtractionFlight, time: number): FlightPose {
    const { dock, shaft } = this.cave.layout;
    const pose = helicopterFlightPose(time, dock, shaft, yaw);
    this.carrier.heli.position.copy(pose);
    this.carrier.heli.rotation.set(0, pose.yaw, 0);
    return pose;
  }
}
