import {
  CanvasTexture,
  DirectionalLight,
  HemisphereLight,
  Mesh,
  MeshBasicMaterial,
  NeutralToneMapping,
  type Object3D,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  ShadowMaterial,
  Vector3,
  WebGLRenderer,
} from 'three';
import type { AmmoId, RoundSkinId, SkinId, TankClassId } from '../catalogues/ids';
import { FORWARD } from '../math/axes';
import type { FleetForms } from '../models/fleet/fleet-forms';
import { makeCanvas } from '../models/kit/make-canvas';
import { createMeshKit, type DrawingKit } from '../models/kit/mesh-kit';
import { poseRoundModel, RoundModels } from '../models/rounds/round-model';
import { PLAYER_COLOURS, TankModels } from '../models/tanks/tank-models';
import { TankPaint } from '../models/tanks/tank-paint';
import type { TankRig } from '../models/tanks/tank-rig';
import { pageElement } from './page-element';

const WIDTH = 320;
const HEIGHT = 160;
/** Radians per second. */
const TANK_TURN = 0.35;
const ORIGIN = new Vector3();

interface Stage {
  renderer: WebGLRenderer;
  scene: Scene;
  camera: PerspectiveCamera;
  kit: DrawingKit;
  shadow: Mesh;
}

/** The garage's turning picture of a tank or a round. It draws only while the garage is open. */
export class GaragePreview {
  private readonly canvas = pageElement('garage-preview');
  private readonly paint = new TankPaint(makeCanvas);
  private readonly rounds = new RoundModels(makeCanvas);
  private readonly tanks: TankModels;
  private stage: Stage | undefined;
  private rig: TankRig | undefined;
  private subject: Object3D | undefined;
  private frame = 0;

  constructor(forms: FleetForms) {
    this.tanks = new TankModels(forms, this.paint);
  }

  swatch(skin: SkinId): HTMLElement {
    return this.paint.patternCanvas(skin, 64) ?? makeCanvas(64, 64);
  }

  showTank(model: TankClassId, skin: SkinId): void {
    const { kit, camera, shadow } = this.clearStage();
    const rig = this.tanks.buildTankModel(kit.meshKit, ...PLAYER_COLOURS, model, skin);
    this.rig = rig;
    // The stand's light is soft, and so must be the shadow on it.
    rig.contact.visible = false;
    rig.g.add(shadow);
    camera.position.set(9, 6.5, 11);
    camera.lookAt(0, 1.8, 1);
    this.show(rig.g, (seconds) => {
      rig.g.rotation.y = seconds * TANK_TURN;
    });
  }

  showRound(ammo: AmmoId, roundSkin: RoundSkinId): void {
    const { camera } = this.clearStage();
    const round = this.rounds.buildRoundModel(ammo, roundSkin);
    const distance = Math.max(1, round.userData.shape.length / 2.7);
    camera.position.set(2.55, 1.25, 2.9).multiplyScalar(distance);
    camera.lookAt(ORIGIN);
    this.show(round, (seconds) => poseRoundModel(round, ORIGIN, FORWARD, 0.22 * seconds));
  }

  private clearStage(): Stage {
    cancelAnimationFrame(this.frame);
    this.subject?.removeFromParent();
    this.rig?.dispose();
    this.rig = undefined;
    this.stage ??= buildStage(this.canvas);
    return this.stage;
  }

  private show(subject: Object3D, pose: (seconds: number) => void): void {
    const { stage } = this;
    if (!stage) return;
    this.subject = subject;
    stage.scene.add(subject);
    // As many pixels as the canvas really has on this screen.
    stage.renderer.setPixelRatio(Math.min(3, (devicePixelRatio * this.canvas.clientWidth) / WIDTH || 1));
    const start = performance.now();
    const draw = (): void => {
      pose((performance.now() - start) / 1000);
      stage.renderer.render(stage.scene, stage.camera);
      if (this.canvas.closest('dialog')?.open) this.frame = requestAnimationFrame(draw);
    };
    draw();
  }
}

function buildStage(canvas: HTMLCanvasElement): Stage {
  const renderer = new WebGLRenderer({ canvas, alpha: true, antialias: true });
  renderer.setSize(WIDTH, HEIGHT, false);
  renderer.toneMapping = NeutralToneMapping;
  renderer.toneMappingExposure = 1.16;
  const sun = new DirectionalLight(0xffe2bd, 2);
  sun.position.set(8, 12, 8);
  // Without shadows of its own a tank of one colour is a lump: hatches, fenders and wheels don't part.
  renderer.shadowMap.enabled = true;
  sun.castShadow = true;
  sun.shadow.mapSize.setScalar(1024);
  sun.shadow.normalBias = 0.04;
  sun.shadow.radius = 3;
  Object.assign(sun.shadow.camera, { left: -7.5, right: 7.5, top: 7.5, bottom: -7.5, far: 30 });
  const scene = new Scene().add(new HemisphereLight(0xc3def0, 0x788362, 1.6), sun);
  const camera = new PerspectiveCamera(35, WIDTH / HEIGHT, 0.1, 100);
  return { renderer, scene, camera, kit: createMeshKit({ shadows: false }), shadow: buildShadow() };
}

/** The dark under the hull, and the floor that takes the sun's shadow. */
function buildShadow(): Mesh {
  const canvas = makeCanvas(64, 64);
  const pen = canvas.getContext('2d');
  if (pen) {
    const fade = pen.createRadialGradient(32, 32, 10, 32, 32, 32);
    fade.addColorStop(0, 'rgb(21 25 26 / 0.75)');
    fade.addColorStop(1, 'rgb(21 25 26 / 0)');
    pen.fillStyle = fade;
    pen.fillRect(0, 0, 64, 64);
  }
  const material = new MeshBasicMaterial({ map: new CanvasTexture(canvas), transparent: true, depthWrite: false });
  const shadow = new Mesh(new PlaneGeometry(7.5, 10).rotateX(-Math.PI / 2), material);
  shadow.position.y = 0.02;
  const floor = new Mesh(
    new PlaneGeometry(20, 20).rotateX(-Math.PI / 2),
    new ShadowMaterial({ color: 0x15191a, opacity: 0.3, depthWrite: false }),
  );
  floor.receiveShadow = true;
  return shadow.add(floor);
}
