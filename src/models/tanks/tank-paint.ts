import {
  CanvasTexture,
  type Color,
  DataTexture,
  type Material,
  MeshStandardMaterial,
  RepeatWrapping,
  SRGBColorSpace,
  type Texture,
} from 'three';
import type { SkinEntry } from '../../catalogues/skins';
import { getOrMake } from '../../math/maps';
import { AllSkinsPaint } from './all-skins-paint';
import { fleetColours, fleetMaterial, paintFragments, paintVertices } from './fleet-shader';
import { type MakeCanvas, patternCanvas, skinEntry } from './pattern-canvas';

const ONE_SKIN = /* glsl */ `
uniform sampler2D fleetPattern;
uniform float fleetUsePattern;
uniform vec3 fleetPaint, fleetAccent, fleetTrim;
vec3 fleetCoat() { return mix(fleetPaint, texture2D(fleetPattern, vFleetUv).rgb, fleetUsePattern); }`;

/** What the paint shader mixes into the marked regions of a tank. */
interface FleetPaint {
  fleetPattern: { value: Texture };
  fleetUsePattern: { value: 0 | 1 };
  fleetPaint: { value: Color };
  fleetAccent: { value: Color };
  fleetTrim: { value: Color };
}

/** All skins: shader paint for the tanks of the model files, flat materials and decals for the procedural one. */
export class TankPaint {
  private readonly patterns = new Map<string, MeshStandardMaterial>();
  private readonly decals = new Map<string, MeshStandardMaterial>();
  private readonly plain = new DataTexture(new Uint8Array([255, 255, 255, 255]), 1, 1);
  private batchPaint?: AllSkinsPaint;

  constructor(private readonly makeCanvas: MakeCanvas) {
    this.plain.needsUpdate = true;
  }

  /** The skin as a square image: the garage's swatches and the textures below. */
  patternCanvas(skin: string, size?: number): HTMLCanvasElement | undefined {
    return patternCanvas(this.makeCanvas, skin, size);
  }

  /** Shared by everything in that skin; never disposed. */
  patternMaterial(skin: string): MeshStandardMaterial {
    return getOrMake(this.patterns, skin, () => {
      const { cosmetic, colors } = skinEntry(skin);
      const material = new MeshStandardMaterial({ flatShading: true, roughness: 0.7 });
      if (cosmetic) material.color.set(colors[0]);
      else material.map = this.patternTexture(skin);
      return material;
    });
  }

  /** The number on the turret; it lies on the armour, so it is drawn a little nearer than it is. */
  numberDecalMaterial(skin: string): MeshStandardMaterial {
    return getOrMake(this.decals, skin, () => this.paintNumber(skinEntry(skin)));
  }

  private paintNumber(entry: SkinEntry): MeshStandardMaterial {
    const canvas = this.makeCanvas(256, 128);
    const pen = canvas?.getContext('2d');
    if (pen) {
      pen.font = 'bold 76px monospace';
      pen.textAlign = 'center';
      pen.fillStyle = entry.colors[1];
      pen.fillText(entry.cosmetic ? entry.mark : '07', 128, 86);
    }
    return new MeshStandardMaterial({
      map: canvas ? paintedTexture(canvas) : null,
      flatShading: true,
      roughness: 0.7,
      transparent: true,
      depthWrite: false,
      polygonOffset: true,
      polygonOffsetFactor: -2,
    });
  }

  /** A material of one's own for a tank of the model files; whoever asks for it frees it. */
  fleetPaintMaterial(skin: string): MeshStandardMaterial {
    const { cosmetic } = skinEntry(skin);
    const [coat, accent, trim] = fleetColours(skin);
    const paint: FleetPaint = {
      fleetPattern: { value: (cosmetic ? undefined : this.patternMaterial(skin).map) ?? this.plain },
      fleetUsePattern: { value: cosmetic ? 0 : 1 },
      fleetPaint: { value: coat },
      fleetAccent: { value: accent },
      fleetTrim: { value: trim },
    };
    const material = fleetMaterial();
    material.userData = { fleetPaint: paint, fleetSkin: skin };
    material.onBeforeCompile = (shader) => {
      Object.assign(shader.uniforms, paint);
      shader.vertexShader = paintVertices(shader.vertexShader);
      shader.fragmentShader = paintFragments(shader.fragmentShader, ONE_SKIN);
    };
    // One program for every skin: the skins differ in values alone.
    material.customProgramCacheKey = () => 'fleet-paint-metal-rubber-v2';
    return material;
  }

  /** Shared by the batches of all worlds; never disposed. */
  allSkins(): AllSkinsPaint {
    this.batchPaint ??= new AllSkinsPaint(this.makeCanvas);
    return this.batchPaint;
  }

  /** A copy for a part that breaks off: the tank frees its own paint. */
  cloneFleetMaterial(material: Material): MeshStandardMaterial {
    const copy = this.fleetPaintMaterial(String(material.userData.fleetSkin));
    copy.color.copy((material as MeshStandardMaterial).color);
    return copy;
  }

  private patternTexture(skin: string): Texture | null {
    const canvas = this.patternCanvas(skin);
    if (!canvas) return null;
    const texture = paintedTexture(canvas);
    texture.wrapS = texture.wrapT = RepeatWrapping;
    return texture;
  }
}

function paintedTexture(canvas: HTMLCanvasElement): CanvasTexture {
  const texture = new CanvasTexture(canvas);
  texture.colorSpace = SRGBColorSpace;
  texture.anisotropy = 4;
  return texture;
}
