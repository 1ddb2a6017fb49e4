import { Color, DataArrayTexture, RepeatWrapping, SRGBColorSpace } from 'three';
import { SkinTable } from '../../catalogues/skins';
import { patchShader } from '../kit/patch-shader';
import { smoothed } from '../kit/smooth-texture';
import { fleetColours, fleetMaterial, paintFragments, paintVertices } from './fleet-shader';
import { type MakeCanvas, PATTERN_SIDE, patternCanvas, skinEntry } from './pattern-canvas';

const SKINS = Object.keys(SkinTable);
const INDEXES = new Map(SKINS.map((skin, index) => [skinEntry(skin), index]));
/** A copy's red carries its skin too: the skin's index times this, which no tint reaches. */
const SKIN_STRIDE = 8;

const VARYINGS = /* glsl */ `
varying vec3 fleetAccent, fleetTrim;
varying vec4 vTintAndSkin;`;

const VERTEX = /* glsl */ `
int skin = int(instanceColor.r) / ${SKIN_STRIDE};
vec3 tint = instanceColor - vec3(skin * ${SKIN_STRIDE}, 0, 0);
vTintAndSkin = vec4(tint, skin);
vColor = vec4(tint * color.rgb, 1.0);
fleetAccent = tint * skinAccents[skin];
fleetTrim = tint * skinTrims[skin];`;

const FRAGMENT = /* glsl */ `${VARYINGS}
uniform mediump sampler2DArray skinCoats;
vec3 fleetCoat() { return vTintAndSkin.rgb * texture(skinCoats, vec3(vFleetUv, vTintAndSkin.a)).rgb; }`;

/** The paint of a batch: every copy brings its own skin, so that one call draws the hulls of a whole battle. */
export class AllSkinsPaint {
  readonly material = fleetMaterial();
  private readonly tint = new Color();

  constructor(makeCanvas: MakeCanvas) {
    const colours = SKINS.map(fleetColours);
    const uniforms = {
      skinCoats: { value: coatLayers(makeCanvas) },
      skinAccents: { value: new Float32Array(colours.flatMap(([, accent]) => accent.toArray())) },
      skinTrims: { value: new Float32Array(colours.flatMap(([, , trim]) => trim.toArray())) },
    };
    const tables = `uniform vec3 skinAccents[${SKINS.length}], skinTrims[${SKINS.length}];`;
    this.material.onBeforeCompile = (shader) => {
      Object.assign(shader.uniforms, uniforms);
      shader.vertexShader = patchShader(
        paintVertices(shader.vertexShader),
        { after: '#include <common>', put: tables + VARYINGS },
        { replace: '#include <color_vertex>', put: VERTEX },
      );
      shader.fragmentShader = paintFragments(shader.fragmentShader, FRAGMENT);
    };
    this.material.customProgramCacheKey = () => 'fleet-paint-all-skins';
  }

  /** What stands in a copy's colour, good until the next call. `colour` is white for fresh paint, grey for burnt. */
  tintFor(skin: string, colour: Color): Color {
    this.tint.copy(colour).r += SKIN_STRIDE * INDEXES.get(skinEntry(skin))!;
    return this.tint;
  }
}

/** A layer for each skin: its pattern, or its plain colour. */
function coatLayers(makeCanvas: MakeCanvas): DataArrayTexture {
  const side = PATTERN_SIDE;
  const height = side * SKINS.length;
  const texels = new Uint8Array(4 * side * height);
  const pen = makeCanvas(side, height)?.getContext('2d');
  if (pen) {
    SKINS.forEach((skin, layer) => {
      // Upside down: a data texture's first row is its lowest.
      pen.setTransform(1, 0, 0, -1, 0, side * (layer + 1));
      const { cosmetic, colors } = skinEntry(skin);
      const pattern = cosmetic ? undefined : patternCanvas(makeCanvas, skin);
      pen.fillStyle = colors[0];
      pen.fillRect(0, 0, side, side);
      if (pattern) pen.drawImage(pattern, 0, 0);
    });
    texels.set(pen.getImageData(0, 0, side, height).data);
  }
  const texture = smoothed(new DataArrayTexture(texels, side, side, SKINS.length), 4);
  texture.colorSpace = SRGBColorSpace;
  texture.wrapS = texture.wrapT = RepeatWrapping;
  return texture;
}
