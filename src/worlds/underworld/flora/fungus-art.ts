import { DataTexture, DoubleSide, MeshStandardMaterial, SRGBColorSpace } from 'three';
import { editShaders } from '../../../models/kit/patch-shader';
import { smoothed } from '../../../models/kit/smooth-texture';
import type { MakeCanvas } from '../view/signs';
import { FUNGI, type FungusKind } from './fungus';
import { FUNGUS_PICTURES, PICTURE } from './fungus-pictures';

/** Square, because the cards are wider than the pictures' own units. */
const TEXELS = 512;

/** The cards take the environment map in full; undimmed they would be as bright as their own glow. */
const SHADE = 0xa4adb0;

/** Far away a thin stem averages out below the alpha cut; its alpha is raised by the mip level. */
const KEEP_STEMS = /* glsl */ `
#ifdef USE_MAP
  diffuseColor.a *= 1.0 + 0.22 * max( 0.0, log2( ${TEXELS}.0 * length( fwidth( vMapUv ) ) ) - 1.0 );
#endif`;

/** The cards' materials of one kind; plain where there is no canvas. */
export function buildFungusArt(makeCanvas: MakeCanvas, kind: FungusKind): Record<'dry' | 'wet', MeshStandardMaterial> {
  const glows = FUNGI[kind].light !== undefined;
  const map = paint(makeCanvas, kind, false);
  // The fern's black mask keeps it in the same shader as the others.
  const emissiveMap = glows ? paint(makeCanvas, kind, true) : map && blackMask();
  const shared = {
    color: SHADE,
    map,
    emissiveMap,
    emissive: emissiveMap ? 0xffffff : 0,
    alphaTest: 0.32,
    side: DoubleSide,
  };
  const dry = new MeshStandardMaterial({ ...shared, emissiveIntensity: glows ? 1.1 : 0, roughness: 0.94 });
  const wet = new MeshStandardMaterial({
    ...shared,
    emissiveIntensity: glows ? 0.85 : 0,
    roughness: glows ? 0.3 : 0.66,
    metalness: 0.035,
    envMapIntensity: 0.75,
  });
  for (const material of [dry, wet]) {
    editShaders(material, 'fungus-card', {
      fragment: [
        { after: '#include <map_fragment>', put: KEEP_STEMS },
        // Beside a discarded pixel there are no derivatives, and the glow would be read at any size.
        { replace: '#include <alphatest_fragment>', put: '' },
        { after: '#include <emissivemap_fragment>', put: '#include <alphatest_fragment>' },
      ],
    });
  }
  return { dry, wet };
}

function blackMask(): DataTexture {
  const texture = smoothed(new DataTexture(new Uint8Array([0, 0, 0, 255]), 1, 1), 1);
  texture.colorSpace = SRGBColorSpace;
  return texture;
}

function paint(makeCanvas: MakeCanvas, kind: FungusKind, glows: boolean): DataTexture | null {
  const pen = makeCanvas(TEXELS, TEXELS)?.getContext('2d');
  if (!pen) return null;
  if (glows) pen.fillRect(0, 0, TEXELS, TEXELS);
  // Upside down: a data texture's first row is its lowest.
  pen.setTransform(TEXELS / PICTURE.width, 0, 0, -TEXELS / PICTURE.height, 0, TEXELS);
  FUNGUS_PICTURES[kind](pen, glows);
  const texels = new Uint8Array(pen.getImageData(0, 0, TEXELS, TEXELS).data.buffer);
  if (!glows) bleedColours(texels);
  const texture = smoothed(new DataTexture(texels, TEXELS, TEXELS), 2);
  texture.colorSpace = SRGBColorSpace;
  return texture;
}

/** A canvas is black where it is clear, and filtering would draw that as a dark fringe: clear texels take a neighbour's colour. */
function bleedColours(texels: Uint8Array): void {
  const isColoured = Uint8Array.from({ length: TEXELS * TEXELS }, (_, at) => (texels[4 * at + 3]! > 40 ? 1 : 0));
  const spread = (to: number, from: number) => {
    if (isColoured[to] || !isColoured[from]) return;
    for (let channel = 0; channel < 3; channel++) texels[4 * to + channel] = texels[4 * from + channel]!;
    isColoured[to] = 1;
  };
  // Along the rows, then up and down into the rows that are empty.
  for (let at = 1; at < isColoured.length; at++) if (at % TEXELS) spread(at, at - 1);
  for (let at = isColoured.length - 1; at > 0; at--) if (at % TEXELS) spread(at - 1, at);
  for (let at = TEXELS; at < isColoured.length; at++) spread(at, at - TEXELS);
}
