/** Words and pixels are kept; lines and shades are not. */
export class NotedCanvas {
  readonly words: string[] = [];
  private readonly pixels: Uint8ClampedArray;

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.pixels = new Uint8ClampedArray(4 * width * height);
  }

  getContext(): object {
    const pen = {
      fillText: (text: string) => void this.words.push(text),
      createLinearGradient: () => ({ addColorStop: () => {} }),
      createImageData: (width: number, height: number) => ({
        ...{ width, height },
        data: new Uint8ClampedArray(4 * width * height),
      }),
      putImageData: ({ data, width, height }: ImageData, left: number, top: number) => {
        for (let row = 0; row < height; row++) {
          const line = data.subarray(4 * row * width, 4 * (row + 1) * width);
          this.pixels.set(line, 4 * ((top + row) * this.width + left));
        }
      },
    };
    return new Proxy<object>(pen, { get: (target, name) => Reflect.get(target, name) ?? (() => undefined) });
  }

  /** Red, green and blue. */
  colourAt(column: number, row: number): number[] {
    const first = 4 * (row * this.width + column);
    return [...this.pixels.subarray(first, first + 3)];
  }
}
