import {
  AdditiveBlending,
  BackSide,
  BufferAttribute,
  DirectionalLight,
  Fog,
  HemisphereLight,
  LinearFilter,
  Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  PointLight,
  RepeatWrapping,
  RingGeometry,
  type Scene,
  SphereGeometry,
  type Texture,
} from 'three';
import { smoothRamp } from '../../../../math/scalars';
import { DRAW_ORDER } from '../../../../models/kit/draw-order';
import type { EngineHost, Environment, SceneRenderer } from '../../../contracts/engine-host';
import { type MatteLight, setMatteLight } from '../../../rendering/matte-light';

const DAYLIGHT: MatteLight = {
  // Soft and cool, so that shadows stay readable.
  sky: [0.72, 0.86, 1.06],
  // The sun stands low: without this, level ground would get more light from the sky than from it.
  sun: [1.38, 1.32, 1.2],
  // Long before the fog begins, distance turns the land a little pale and blue.
  haze: { colour: [0.34, 0.52, 0.64], strength: 0.19, start: 25, depth: 380 },
};

/** What the flat world is drawn in: its scene with light, air and sky, and the one camera of the game. */
export interface SurfaceStage {
  renderer: SceneRenderer;
  scene: Scene;
  camera: PerspectiveCamera;
  fog: Fog;
  skyDome: Mesh;
  sunDisc: Mesh;
  sunHalo: Mesh;
  sun: DirectionalLight;
  /** Lit by muzzles and explosions; fades by itself. */
  flashLight: PointLight;
  /** Stands at the nearest fire. */
  fireLight: PointLight;
  skyTexture: Texture;
  surfaceTexture: Texture;
  environment: Environment | undefined;
}

export function createRenderer(host: EngineHost, touchMode: boolean, mobileDevice: boolean): SceneRenderer {
  return host.createRenderer({
    antialias: !touchMode,
    pixelRatio: Math.min(host.device.pixelRatio, mobileDevice ? 1.25 : 1.9),
  });
}

export function createSurfaceStage(host: EngineHost, renderer: SceneRenderer, scene: Scene): SurfaceStage {
  const environment = host.createEnvironment(renderer);
  scene.environment = environment?.texture ?? null;
  // The room's lamps shine from right above: at full strength they bleach every deck.
  scene.environmentIntensity = 0.5;
  setMatteLight(scene, DAYLIGHT);
  const fog = new Fog(0xc3d5e2, 150, 565);
  scene.fog = fog;
  const camera = createCamera(host, renderer);

  const skyTexture = loadSky(host, fog);
  const surfaceTexture = host.loadTexture('textures/surface.webp').texture;
  surfaceTexture.wrapS = surfaceTexture.wrapT = RepeatWrapping;
  surfaceTexture.anisotropy = 4;

  const skyDome = new Mesh(
    new SphereGeometry(1800, 32, 16),
    new MeshBasicMaterial({ map: skyTexture, side: BackSide, depthWrite: false, fog: false, toneMapped: false }),
  );
  skyDome.name = 'sky-dome';
  skyDome.renderOrder = DRAW_ORDER.sky;

  const sun = createSun();
  const flashLight = new PointLight(0xffb060, 0, 140, 2);
  const fireLight = new PointLight(0xff7a26, 0, 52, 2);
  const sunDisc = glow(18, 32, 0xffe2a8, 0.82, 0.3);
  sunDisc.scale.setScalar(1.7);
  const sunHalo = glow(52, 28, 0xffc880, 0.13, 1);

  scene.add(
    skyDome,
    new HemisphereLight(0xb8d8f2, 0x66715c, 0.78),
    sun,
    sun.target,
    flashLight,
    fireLight,
    sunDisc,
    sunHalo,
  );
  return {
    renderer,
    scene,
    camera,
    fog,
    skyDome,
    sunDisc,
    sunHalo,
    sun,
    flashLight,
    fireLight,
    skyTexture,
    surfaceTexture,
    environment,
  };
}

function loadSky(host: EngineHost, fog: Fog): Texture {
  const { texture, loaded } = host.loadTexture('textures/sky.webp');
  // The sky is never seen smaller than it is drawn: smaller copies would only take memory.
  texture.generateMipmaps = false;
  texture.minFilter = LinearFilter;
  // The picture is the dome's upper half; its lowest row is drawn out over the rest.
  texture.repeat.y = 2;
  texture.offset.y = -1;
  // A texture without an image is black: until the picture comes, if it does, the sky is haze.
  const pixel = host.makeCanvas(1, 1)?.getContext('2d');
  if (pixel) {
    pixel.fillStyle = fog.color.getStyle();
    pixel.fillRect(0, 0, 1, 1);
    texture.image = pixel.canvas;
    texture.needsUpdate = true;
  }
  // On the graphics card a texture keeps its first size, so the picture needs a new one.
  void loaded.then(() => texture.dispose());
  return texture;
}

function createCamera(host: EngineHost, renderer: SceneRenderer): PerspectiveCamera {
  const { width, height } = host.viewport();
  const camera = new PerspectiveCamera(62, width / height, 0.5, 2400);
  host.events.addEventListener('resize', () => {
    const size = host.viewport();
    camera.aspect = size.width / size.height;
    camera.updateProjectionMatrix();
    renderer.setSize(size.width, size.height);
  });
  return camera;
}

function createSun(): DirectionalLight {
  const sun = new DirectionalLight(0xffdfb4, 2.55);
  sun.castShadow = true;
  sun.shadow.mapSize.set(2048, 2048);
  sun.shadow.bias = -0.0012;
  sun.shadow.normalBias = 0.7;
  const { camera } = sun.shadow;
  camera.left = camera.bottom = -108;
  camera.right = camera.top = 108;
  camera.near = 1;
  camera.far = 560;
  return sun;
}

/** A flat shining disc that always faces the camera; `blur` is the share of its radius over which it fades out. */
function glow(
  radius: number,
  segments: number,
  colour: number,
  opacity: number,
  blur: number,
): Mesh<RingGeometry, MeshBasicMaterial> {
  const geometry = new RingGeometry(0, radius, segments, 10);
  const places = geometry.getAttribute('position');
  const light = new Float32Array(4 * places.count).fill(1);
  for (let vertex = 0; vertex < places.count; vertex++) {
    const fromRim = 1 - Math.hypot(places.getX(vertex), places.getY(vertex)) / radius;
    light[4 * vertex + 3] = smoothRamp(fromRim / blur);
  }
  geometry.setAttribute('color', new BufferAttribute(light, 4));
  const material = new MeshBasicMaterial({
    color: colour,
    opacity,
    vertexColors: true,
    transparent: true,
    depthWrite: false,
    fog: false,
    // It adds to the sky behind it: painted over, the sun would be darker than the haze round it.
    blending: AdditiveBlending,
  });
  return new Mesh(geometry, material);
}
