import sharp from 'sharp';

type Place = readonly [x: number, y: number];

/** Lines and shapes drawn on it become a real picture, of which a test asks the colours. Words are only kept. */
export class PaintedCanvas {
  readonly words: string[] = [];
  private readonly shapes: string[] = [];
  private readonly pen = this.createPen();

  constructor(
    readonly width: number,
    readonly height: number,
  ) {}

  getContext(): object {
    return this.pen;
  }

  /** Answers what colour a place of the finished picture has. */
  async look(): Promise<(x: number, y: number) => string> {
    const { width, height, shapes } = this;
    const size = `width="${width}" height="${height}"`;
    const picture = sharp(Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" ${size}>${shapes.join('')}</svg>`));
    const pixels = await picture.removeAlpha().raw().toBuffer();
    return (x, y) => `#${pixels.toString('hex', 3 * (y * width + x), 3 * (y * width + x) + 3)}`;
  }

  private createPen() {
    const { words, shapes } = this;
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
    const pen = {
      ...{ fillStyle: '#000', strokeStyle: '#000', lineWidth: 1, globalAlpha: 1, font: '', textAlign: '' },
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
      fill: () => fill(path),
      stroke: () => stroke(path),
      fillRect: (...place: [number, number, number, number]) => fill(box(...place)),
      strokeRect: (...place: [number, number, number, number]) => stroke(box(...place)),
      fillText: (text: string) => void words.push(text),
    };
    return pen;
  }
}
