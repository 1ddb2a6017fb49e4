/** An image on the graphics card, and how its sampler reads it. */
export class Image {
  /** Each half as large as the one before. Four numbers for a texel, but a single one for a depth. */
  levels: Level[] = [];
  /** As the library names them. */
  readonly settings: Record<string, string | number> = {
    TEXTURE_MIN_FILTER: 'NEAREST_MIPMAP_LINEAR',
    TEXTURE_MAG_FILTER: 'LINEAR',
    TEXTURE_WRAP_S: 'REPEAT',
    TEXTURE_WRAP_T: 'REPEAT',
  };
  /** Drawn into it, light is cut off at white. */
  isBytes = true;
  /** Its colours are kept as a screen shows them, and read as light. */
  isSrgb = false;

  /**
   * Drops all earlier levels along with their contents; the new texels are 0.
   */
  allocate(width: number, height: number, layers = 1, channels = 4): void {
    this.levels = [{ width, height, layers, channels, texels: new Float32Array(width * height * layers * channels) }];
  }

  /** Each texel is the mean of four of the level before. */
  makeSmaller(): void {
    const [first] = this.levels;
    if (!first) return;
    // Starts over from the largest level, so calling it again after new pixels doesn't pile up
    // levels.
    this.levels = [first];
    // Each side is halved until both are one: 8×2 becomes 4×1, 2×1 and 1×1. Halves are rounded
    // down, so the last column or row of an odd side goes unread.
    for (let from = first; from.width > 1 || from.height > 1; ) {
      const { layers, channels, texels: given } = from;
      const [width, height] = [Math.max(1, from.width >> 1), Math.max(1, from.height >> 1)];
      const texels = new Float32Array(channels * width * height * layers);
      // A side of a single texel stays one.
      const [right, up] = [from.width > 1 ? channels : 0, from.height > 1 ? channels * from.width : 0];
      // Runs through the rows of all layers in one go, while `to` simply counts on.
      for (let row = 0, to = 0; row < height * layers; row++) {
        const layer = Math.floor(row / height);
        // The start of the matching row within its own layer, so that no mean mixes two layers.
        let at = channels * from.width * (layer * from.height + (up ? 2 : 1) * (row % height));
        for (let column = 0; column < width; column++, at += 2 * right) {
          for (let channel = 0; channel < channels; channel++) {
            const place = at + channel;
            texels[to++] =
              (given[place]! + given[place + right]! + given[place + up]! + given[place + right + up]!) / 4;
          }
        }
      }
      from = { width, height, layers, channels, texels };
      this.levels.push(from);
    }
  }

  /** `detail`: the level to read, by the renderer's own reckoning. */
  read(u: number, v: number, layer: number, detail: number, out: Float64Array): void {
    const { levels, settings } = this;
    const [first] = levels;
    if (!first) {
      // An image without room reads as opaque black.
      out[0] = out[1] = out[2] = 0;
      out[3] = 1;
      return;
    }
    // Written this way round so that NaN, too, ends up at the largest level.
    if (!(detail > 0)) {
      this.readLevel(first, u, v, layer, settings.TEXTURE_MAG_FILTER === 'LINEAR', out);
      return;
    }
    const filter = settings.TEXTURE_MIN_FILTER as string;
    // The first word of the filter is for texels within a level, the last for the choice between
    // levels. `NEAREST_MIPMAP_LINEAR` thus takes single texels but blends two levels.
    const isSmooth = filter.startsWith('LINEAR');
    if (!filter.includes('MIPMAP')) {
      this.readLevel(first, u, v, layer, isSmooth, out);
      return;
    }
    // Never past the smallest level there is.
    const level = Math.min(detail, levels.length - 1);
    if (filter.endsWith('NEAREST')) {
      this.readLevel(levels[Math.round(level)]!, u, v, layer, isSmooth, out);
      return;
    }
    const finer = Math.floor(level);
    this.readLevel(levels[finer]!, u, v, layer, isSmooth, out);
    // A detail of 2.25 takes level 2 and adds a quarter of the way to level 3.
    const share = level - finer;
    // Needed at the smallest level, where the share is 0 and no further level exists.
    if (share === 0) return;
    // Kept aside, because the second reading overwrites `out`.
    const [a, b, c, d] = out as unknown as [number, number, number, number];
    this.readLevel(levels[finer + 1]!, u, v, layer, isSmooth, out);
    out[0] = a + share * (out[0]! - a);
    out[1] = b + share * (out[1]! - b);
    out[2] = c + share * (out[2]! - c);
    out[3] = d + share * (out[3]! - d);
  }

  /** How much of a place is nearer than the depths round it. */
  compare(u: number, v: number, depth: number): number {
    const [level] = this.levels;
    // Without depths nothing is in shadow.
    if (!level) return 1;
    const { width, height, texels } = level;
    const [x, y] = [u * width - 0.5, v * height - 0.5];
    const [left, low] = [Math.floor(x), Math.floor(y)];
    const lit = (column: number, row: number): number => {
      // Places outside are moved to the nearest edge, whatever the wrap settings say. The index
      // counts one number for a texel, so it fits depth images only, and only their first layer.
      const at = Math.min(height - 1, Math.max(0, row)) * width + Math.min(width - 1, Math.max(0, column));
      return depth <= texels[at]! ? 1 : 0;
    };
    const [across, up] = [x - left, y - low];
    // Compares first and blends the four answers afterwards. Midway between four texels of which
    // three pass, the result is 0.75.
    return (
      (1 - up) * ((1 - across) * lit(left, low) + across * lit(left + 1, low)) +
      up * ((1 - across) * lit(left, low + 1) + across * lit(left + 1, low + 1))
    );
  }

  fetch(x: number, y: number, layer: number, detail: number, out: Float64Array): void {
    const level = this.levels[detail];
    // A level that doesn't exist leaves `out` as it was.
    if (!level) return;
    const at = level.channels * ((layer * level.height + y) * level.width + x);
    for (let channel = 0; channel < 4; channel++) out[channel] = level.texels[at + channel] ?? 0;
  }

  private readLevel(level: Level, u: number, v: number, layer: number, isSmooth: boolean, out: Float64Array): void {
    const { width, height, texels, channels } = level;
    // Added only after wrapping, so that a place beyond the edge comes back into the same layer.
    const below = layer * height;
    const { TEXTURE_WRAP_S: across, TEXTURE_WRAP_T: up } = this.settings;
    if (!isSmooth) {
      const x = wrap(Math.floor(u * width), width, across);
      const y = below + wrap(Math.floor(v * height), height, up);
      const at = channels * (y * width + x);
      for (let channel = 0; channel < 4; channel++) out[channel] = channel < channels ? texels[at + channel]! : 0;
      return;
    }
    // Texel centres lie at halves. With a width of 4, `u` = 0.5 gives 1.5, which is midway between
    // texels 1 and 2.
    const [x, y] = [u * width - 0.5, v * height - 0.5];
    const [left, low] = [Math.floor(x), Math.floor(y)];
    // Each neighbour is wrapped by itself: under `REPEAT` the one left of 0 is the last of the
    // row.
    const [x0, x1] = [wrap(left, width, across), wrap(left + 1, width, across)];
    const [y0, y1] = [below + wrap(low, height, up), below + wrap(low + 1, height, up)];
    const [shareX, shareY] = [x - left, y - low];
    for (let channel = 0; channel < 4; channel++) {
      if (channel >= channels) {
        out[channel] = 0;
        continue;
      }
      const a = texels[channels * (y0 * width + x0) + channel]!;
      const b = texels[channels * (y0 * width + x1) + channel]!;
      const c = texels[channels * (y1 * width + x0) + channel]!;
      const d = texels[channels * (y1 * width + x1) + channel]!;
      // Blends along the lower row first, then from there towards the upper one.
      const lower = a + shareX * (b - a);
      out[channel] = lower + shareY * (c + shareX * (d - c) - lower);
    }
  }
}

interface Level {
  readonly width: number;
  readonly height: number;
  readonly layers: number;
  readonly channels: number;
  /**
   * Ordered by layer, row, column and channel, the channel running fastest.
   */
  readonly texels: Float32Array;
}

function wrap(place: number, size: number, way: string | number | undefined): number {
  // The remainder is negative for negative places, hence the added size: -1 of 4 becomes 3.
  if (way === 'REPEAT') return ((place % size) + size) % size;
  if (way === 'MIRRORED_REPEAT') {
    const turned = ((place % (2 * size)) + 2 * size) % (2 * size);
    // Each second copy runs backwards: with a size of 4, place 5 gives 8 - 1 - 5 = 2, and -1 gives
    // 0.
    return turned < size ? turned : 2 * size - 1 - turned;
  }
  // Any other setting holds the place at the edge.
  return place < 0 ? 0 : place >= size ? size - 1 : place;
}
