import sharp from 'sharp';
import { INK } from './picture';

/** Images that are put on it are shown in squares, px: as fine as any letter. */
const SQUARE = 3;

type Place = readonly [x: number, y: number];

/** The browser's, as far as it is used: an outline in letters. */
export class PaintedPath {
  constructor(readonly outline: string) {}
}

/**
 * Lines and shapes drawn on it become a real picture, of which a test asks the colours. Words are kept, and become bars
 * where that is asked for.
 */
export class PaintedCanvas {
  readonly words: string[] = [];
  /** What `getImageData` answers: four numbers a pixel. */
  pixels: Uint8ClampedArray<ArrayBuffer>;
  private readonly shapes: string[] = [];
  private readonly gradients: { readonly outline: string; stops: string }[] = [];
  private readonly pen = this.createPen();

  constructor(
    readonly width: number,
    readonly height: number,
    private readonly hasBars = false,
  ) {
    this.pixels = new Uint8ClampedArray(4 * width * height);
  }

  getContext(): object {
    return this.pen;
  }

  /** What becomes of it as a texture. */
  get data(): Uint8ClampedArray {
    return this.pixels;
  }

  /** Answers what colour a place of the finished picture has. */
  async look(): Promise<(x: number, y: number) => string> {
    const { width } = this;
    const pixels = await this.develop().removeAlpha().raw().toBuffer();
    return (x, y) => `#${pixels.toString('hex', 3 * (y * width + x), 3 * (y * width + x) + 3)}`;
  }

  /** From now on its pixels can be read back. */
  async fix(): Promise<void> {
    this.pixels = new Uint8ClampedArray(await this.develop().ensureAlpha().raw().toBuffer());
  }

  /** The finished picture in letters, one for so many pixels across and twice as many down. */
  async inLetters(size: number): Promise<string> {
    const colourAt = await this.look();
    const brightness = (x: number, y: number): number => {
      const colour = Number.parseInt(colourAt(x, y).slice(1), 16);
      return 0.3 * (colour >> 16) + 0.59 * ((colour >> 8) & 255) + 0.11 * (colour & 255);
    };
    const letterAt = (left: number, top: number): string => {
      let sum = 0;
      for (let x = left; x < left + size; x++) for (let y = top; y < top + 2 * size; y++) sum += brightness(x, y);
      return INK[Math.floor((sum / (2 * size * size) / 256) * INK.length)]!;
    };
    const [columns, rows] = [Math.floor(this.width / size), Math.floor(this.height / size / 2)];
    return Array.from({ length: rows }, (_, row) =>
      Array.from({ length: columns }, (_, column) => letterAt(column * size, 2 * row * size)).join(''),
    ).join('\n');
  }

  private develop() {
    const { width, height, shapes, gradients } = this;
    const size = `width="${width}" height="${height}"`;
    const shades = gradients.map(({ outline, stops }) => `${outline}>${stops}</${outline.split(' ')[0]!.slice(1)}>`);
    return sharp(
      Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" ${size}>${shades.join('')}${shapes.join('')}</svg>`),
    );
  }

  private createPen() {
    const { words, shapes, gradients } = this;
    const saved: string[] = [];
    let path = '';
    let moves = '';
    const draw = (outline: string, look: string): void => {
      shapes.push(`<path d="${outline}" transform="${moves}" opacity="${pen.globalAlpha}" ${look}/>`);
    };
    const box = (x: number, y: number, width: number, height: number) => `M${x} ${y}h${width}v${height}h${-width}z`;
    const fill = (outline: string): void => draw(outline, `fill="${pen.fillStyle}"`);
    const stroke = (outline: string): void =>
      draw(outline, `fill="none" stroke="${pen.strokeStyle}" stroke-width="${pen.lineWidth}"`);
    const shade = (kind: string, places: string) => {
      const name = `shade-${gradients.length}`;
      const gradient = { outline: `<${kind} id="${name}" gradientUnits="userSpaceOnUse" ${places}`, stops: '' };
      gradients.push(gradient);
      return {
        addColorStop(at: number, colour: string) {
          gradient.stops += `<stop offset="${at}" stop-color="${colour}"/>`;
        },
        toString: () => `url(#${name})`,
      };
    };
    const pen = {
      ...{ fillStyle: '#000', strokeStyle: '#000', lineWidth: 1, globalAlpha: 1, font: '', textAlign: '' },
      createLinearGradient: (x1: number, y1: number, x2: number, y2: number) =>
        shade('linearGradient', `x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}"`),
      createRadialGradient: (fx: number, fy: number, fr: number, cx: number, cy: number, r: number) =>
        shade('radialGradient', `fx="${fx}" fy="${fy}" fr="${fr}" cx="${cx}" cy="${cy}" r="${r}"`),
      createImageData: (width: number, height: number) => ({
        ...{ width, height, data: new Uint8ClampedArray(4 * width * height) },
      }),
      putImageData({ width, height, data }: ImageData, left: number, top: number) {
        for (let y = 0; y < height; y += SQUARE) {
          for (let x = 0; x < width; x += SQUARE) {
            const at = 4 * (y * width + x);
            draw(box(left + x, top + y, SQUARE, SQUARE), `fill="rgb(${data.slice(at, at + 3)})"`);
          }
        }
      },
      getImageData: () => ({ data: this.pixels.slice() }),
      setTransform(...matrix: number[]) {
        moves = `matrix(${matrix}) `;
      },
      transform(...matrix: number[]) {
        moves += `matrix(${matrix}) `;
      },
      save: () => void saved.push(moves),
      restore() {
        moves = saved.pop() ?? '';
      },
      translate(...by: Place) {
        moves += `translate(${by}) `;
      },
      scale(...by: Place) {
        moves += `scale(${by}) `;
      },
      rotate(angle: number) {
        moves += `rotate(${(180 * angle) / Math.PI}) `;
      },
      beginPath() {
        path = '';
      },
      moveTo(...to: Place) {
        path += `M${to}`;
      },
      lineTo(...to: Place) {
        path += `${path ? 'L' : 'M'}${to}`;
      },
      bezierCurveTo(...places: number[]) {
        path += `C${places}`;
      },
      closePath() {
        path += 'Z';
      },
      ellipse(x: number, y: number, across: number, down: number, turn: number, from: number, to: number) {
        const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
        for (let step = 0; step <= 24; step++) {
          const angle = from + (step / 24) * (to - from);
          const [right, low] = [across * Math.cos(angle), down * Math.sin(angle)];
          pen.lineTo(x + right * cos - low * sin, y + right * sin + low * cos);
        }
      },
      arc: (x: number, y: number, radius: number, from: number, to: number) =>
        pen.ellipse(x, y, radius, radius, 0, from, to),
      fill: (shape?: PaintedPath) => fill(shape?.outline ?? path),
      stroke: (shape?: PaintedPath) => stroke(shape?.outline ?? path),
      fillRect: (...place: [number, number, number, number]) => fill(box(...place)),
      strokeRect: (...place: [number, number, number, number]) => stroke(box(...place)),
      fillText: (text: string, x: number, y: number, most = this.width) => {
        words.push(text);
        if (!this.hasBars) return;
        const size = Number.parseInt(/\d+(?=px)/.exec(pen.font)?.[0] ?? '10', 10);
        const width = Math.min(most, 0.6 * size * text.length);
        fill(box(pen.textAlign === 'center' ? x - width / 2 : x, y - 0.7 * size, width, 0.7 * size));
      },
      drawImage(picture: unknown, x: number, y: number) {
        if (!(picture instanceof PaintedCanvas)) return;
        const { width, height, shapes: drawn } = picture;
        const frame = `x="${x}" y="${y}" width="${width}" height="${height}"`;
        shapes.push(`<g transform="${moves}"><svg ${frame}>${drawn.join('')}</svg></g>`);
      },
      /** Only the whole of it is ever cleared. */
      clearRect: () => void shapes.splice(0),
    };
    // Whatever else is done with it leaves no colour.
    return new Proxy(pen, { get: (own, name) => Reflect.get(own, name) ?? (() => undefined) });
  }
}

/** Pixels can't be read back at once here: whoever reads them paints twice, and has them at the second go. */
export async function paintTwice<Result>(
  paint: (makeCanvas: (width: number, height: number) => HTMLCanvasElement) => Result,
  hasBars = false,
): Promise<Result> {
  const canvases: PaintedCanvas[] = [];
  const asElement = (canvas: PaintedCanvas) => canvas as unknown as HTMLCanvasElement;
  paint((width, height) => asElement(canvases[canvases.push(new PaintedCanvas(width, height, hasBars)) - 1]!));
  for (const canvas of canvases) await canvas.fix();
  return paint(() => asElement(canvases.shift()!));
}
