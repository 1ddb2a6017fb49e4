import { CanvasTexture, type Object3D, Sprite, SpriteMaterial, SRGBColorSpace } from 'three';
import type { WorldSupplies } from '../../../engine/contracts/world-supplies';
import { hexColour } from '../palette';

export interface TextLabel extends Sprite {
  userData: { setText(text: string, colour?: number): void };
}

/** px */
const WIDTH = 512;
const HEIGHT = 80;

/** A line of text that hangs in the scene, `width` m wide. Where there is no canvas it stays hidden. */
export function createTextLabel(
  parent: Object3D,
  makeCanvas: WorldSupplies['makeCanvas'],
  text: string,
  ownColour = 0xcce6b6,
  width = 11,
): TextLabel {
  const canvas = makeCanvas(WIDTH, HEIGHT);
  const pen = canvas?.getContext('2d');
  const map = canvas ? new CanvasTexture(canvas) : null;
  if (map) map.colorSpace = SRGBColorSpace;

  function setText(line: string, colour = ownColour): void {
    if (!pen || !map) return;
    pen.clearRect(0, 0, WIDTH, HEIGHT);
    pen.font = 'bold 29px Arial, sans-serif';
    pen.textAlign = 'center';
    // A dark halo keeps pale letters readable before pale flora.
    pen.shadowColor = '#06181a';
    pen.shadowBlur = 7;
    pen.fillStyle = hexColour(colour);
    pen.fillText(line, WIDTH / 2, 48);
    map.needsUpdate = true;
  }

  const sprite = new Sprite(new SpriteMaterial({ map, transparent: true, depthWrite: false }));
  sprite.scale.set(width, (width * HEIGHT) / WIDTH, 1);
  sprite.visible = !!map;
  parent.add(sprite);
  setText(text);
  return Object.assign(sprite, { userData: { setText } });
}
