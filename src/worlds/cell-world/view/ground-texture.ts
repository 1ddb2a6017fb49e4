import { CanvasTexture, RepeatWrapping, SRGBColorSpace, type Texture } from 'three';
import type { WorldSupplies } from '../../../engine/contracts/world-supplies';
import { cellRandom } from '../../cell-creatures/seeds';

/** px */
const SIZE = 512;
const SPECKS = 9000;
const RINGS = 90;
const REPEATS = 28;

/** The membrane's grain of specks and rings; null where there is no canvas. */
export function groundTexture(makeCanvas: WorldSupplies['makeCanvas']): Texture | null {
  const canvas = makeCanvas(SIZE, SIZE);
  const pen = canvas?.getContext('2d');
  if (!canvas || !pen) return null;
  const random = cellRandom(7831);
  const between = (least: number, spread: number) => least + spread * random();
  const ellipse = (wide: number, wideSpread: number, high: number, highSpread: number) => {
    pen.beginPath();
    const [x, y] = [SIZE * random(), SIZE * random()];
    pen.ellipse(x, y, between(wide, wideSpread), between(high, highSpread), 6 * random(), 0, 2 * Math.PI);
  };

  pen.fillStyle = '#a4ba9e';
  pen.fillRect(0, 0, SIZE, SIZE);
  for (let speck = 0; speck < SPECKS; speck++) {
    const grey = between(80, 110);
    pen.fillStyle = `rgba(${grey},${grey},${grey},0.32)`;
    ellipse(0.5, 2, 0.6, 2.5);
    pen.fill();
  }
  for (let ring = 0; ring < RINGS; ring++) {
    pen.strokeStyle = ring % 3 === 0 ? 'rgba(42,68,47,.21)' : 'rgba(218,230,204,.26)';
    pen.lineWidth = between(1, 2);
    ellipse(5, 20, 4, 12);
    pen.stroke();
  }

  const texture = new CanvasTexture(canvas);
  texture.colorSpace = SRGBColorSpace;
  texture.wrapS = texture.wrapT = RepeatWrapping;
  texture.repeat.setScalar(REPEATS);
  texture.anisotropy = 4;
  return texture;
}
