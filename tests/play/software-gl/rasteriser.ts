/*
 * Draws triangles, lines and points into plain arrays, with a program's shaders run as JavaScript
 * functions. `draw` notes the state, has the vertex shader fill `corners`, and hands offsets into
 * that array to `clip`, `line` or `point`. These find the pixels, test their depth, put the values
 * for the fragment shader into `inner` and `pixel`, and leave the rest to `shade` and `blend`. The
 * arrays are reused from pixel to pixel and from call to call, so what a step needs must be filled
 * in just before it runs.
 */
import { CORNER_HEAD, type ShaderProgram } from './shader-program';
import type { ShaderRuntime, Turn } from './shader-runtime';

/** What is drawn into; the first row is the lowest. */
export interface Canvas {
  readonly width: number;
  readonly height: number;
  /** Red, green, blue and opacity, one after the other. */
  readonly colours?: Float32Array;
  /** Light is cut off at white. */
  readonly isBytes: boolean;
  /**
   * One number for each pixel, at `row * width + column`. Without it nothing is hidden and no
   * depth is kept.
   */
  readonly depths?: Float32Array;
}

/** As the library names them. */
export interface DrawingState {
  readonly enabled: ReadonlySet<string>;
  depthFunc: string;
  writesDepth: boolean;
  writesColour: boolean;
  cullFace: string;
  frontFace: string;
  /** Left, bottom, width and height. */
  viewport: readonly number[];
  /**
   * Laid out like the viewport, and heeded only while SCISSOR_TEST is enabled.
   */
  scissor: readonly number[];
  offset: readonly [factor: number, units: number];
  blendEquation: string;
  /** Source and destination, of the colour and of the opacity. */
  blend: readonly string[];
}

/** A list of numbers for each corner, or for each copy. */
export interface AttributeReader {
  readonly location: number;
  readonly numbers: ArrayLike<number>;
  readonly size: number;
  /** From one to the next, and before the first. */
  readonly stride: number;
  readonly offset: number;
  /**
   * Any scale but 1 also holds the numbers at -1 or above, see `take`.
   */
  readonly scale: number;
  /**
   * 0 moves on with each vertex; 2 moves on after every second copy, so copy 5 reads item 2.
   */
  readonly divisor: number;
}

interface DrawCall {
  readonly mode: string;
  /**
   * Where it is given, `first` and `count` are places in it; otherwise they are vertex numbers.
   */
  readonly index?: ArrayLike<number>;
  readonly first: number;
  readonly count: number;
  readonly copies: number;
  readonly attributes: readonly AttributeReader[];
}

const [X, Y, Z, W, POINT_SIZE] = [0, 1, 2, 3, 4];
/**
 * The bit for the near side, the one side at which `clip` really cuts.
 */
const BEHIND = 32;
const PASSES: Readonly<Record<string, (depth: number, before: number) => boolean>> = {
  NEVER: () => false,
  LESS: (depth, before) => depth < before,
  LEQUAL: (depth, before) => depth <= before,
  EQUAL: (depth, before) => depth === before,
  GEQUAL: (depth, before) => depth >= before,
  GREATER: (depth, before) => depth > before,
  NOTEQUAL: (depth, before) => depth !== before,
  ALWAYS: () => true,
};

const NO_OFFSET = [0, 0] as const;

/** A pixel on the edge of two faces belongs to one of them. */
const owns = (fromX: number, fromY: number, toX: number, toY: number): boolean =>
  toY < fromY || (toY === fromY && toX < fromX);

/** Runs a program's two shaders for all that a draw call shows. */
export class Rasteriser {
  /**
   * Corners of `stride` numbers each, as the vertex shader writes them, not yet divided by w. A
   * corner is named by the offset of its first number. The array grows when needed and never
   * shrinks.
   */
  private corners = new Float64Array(0);
  /** By corner of the geometry: where it lies in `corners` for the copy at hand. */
  private places = new Int32Array(0);
  /**
   * Four numbers for each of sixteen locations.
   */
  private readonly attributes = new Float64Array(64);
  private readonly pixel = new Float64Array(7);
  /**
   * Has room for four outputs of four numbers; `blend` reads the first four numbers.
   */
  private readonly colour = new Float64Array(16);
  /**
   * Laid out like a corner, but the first CORNER_HEAD numbers stay unused.
   */
  private inner = new Float64Array(0);
  private program!: ShaderProgram;
  private canvas!: Canvas;
  private state!: DrawingState;
  private passes!: (depth: number, before: number) => boolean;
  /** The face at hand: its corners, their places on the screen, and 1/w. */
  private readonly at = { a: 0, b: 0, c: 0, ax: 0, ay: 0, bx: 0, by: 0, cx: 0, cy: 0, aw: 0, bw: 0, cw: 0, area: 0 };
  /**
   * The window that may be drawn into, set by `takeWindow`; `right` and `top` are the first column
   * and row outside it.
   */
  private left = 0;
  private right = 0;
  private bottom = 0;
  private top = 0;

  constructor(private readonly runtime: ShaderRuntime) {}

  draw(program: ShaderProgram, canvas: Canvas, state: DrawingState, call: DrawCall): void {
    const { stride } = program;
    const { mode, index, first, count, copies, attributes } = call;
    this.program = program;
    this.canvas = canvas;
    this.state = state;
    this.passes = state.enabled.has('DEPTH_TEST') && canvas.depths ? PASSES[state.depthFunc]! : PASSES.ALWAYS!;
    this.takeWindow();
    if (this.inner.length < stride) this.inner = new Float64Array(stride);
    this.runtime.begin(program.sites);
    let end = index ? 0 : first + count;
    // One more than the highest vertex used, since `places` is looked up by vertex: indices 0, 5,
    // 2 need 6 entries.
    if (index) for (let at = first; at < first + count; at++) end = Math.max(end, index[at]! + 1);
    if (this.places.length < end) this.places = new Int32Array(end);
    // Some room for corners that are made where a face reaches behind the eye.
    const room = (count + 8) * stride;
    if (this.corners.length < room) this.corners = new Float64Array(room);
    for (let copy = 0; copy < copies; copy++) {
      // Each copy has its own results, so all places are forgotten and the corners of the copy
      // before, already drawn, are overwritten.
      this.places.fill(-1, 0, end);
      let made = 0;
      const cornerAt = (place: number): number => {
        const vertex = index ? index[place]! : place;
        // Runs the vertex shader once for each vertex of a copy, however many faces share it. With
        // a stride of 9 the third new vertex lies at 18.
        if (this.places[vertex]! < 0) {
          this.places[vertex] = made * stride;
          this.take(attributes, vertex, copy);
          program.runVertex(this.attributes, this.corners, made++ * stride, vertex, copy);
        }
        return this.places[vertex]!;
      };
      // At most `count` corners are made for a copy, so those that `clip` adds can start here
      // without touching them.
      const spare = count * stride;
      if (mode === 'TRIANGLES') {
        // One or two corners left over at the end are dropped: a count of 8 gives two faces.
        for (let at = first; at + 2 < first + count; at += 3) {
          this.clip(cornerAt(at), cornerAt(at + 1), cornerAt(at + 2), spare);
        }
      } else if (mode === 'POINTS') for (let at = first; at < first + count; at++) this.point(cornerAt(at));
      else {
        // LINES takes its corners in pairs; a strip or a loop goes on from the last corner, and
        // the loop then joins the last to the first.
        const step = mode === 'LINES' ? 2 : 1;
        for (let at = first; at + 1 < first + count; at += step) this.line(cornerAt(at), cornerAt(at + 1));
        if (mode === 'LINE_LOOP') this.line(cornerAt(first + count - 1), cornerAt(first));
      }
    }
  }

  private takeWindow(): void {
    const { viewport, scissor, enabled } = this.state;
    const { width, height } = this.canvas;
    const [left, bottom, across, up] = viewport as [number, number, number, number];
    // Where canvas, viewport and scissor overlap. Faces aren't cut at their sides, so these limits
    // are what keeps writes inside the arrays.
    this.left = Math.max(0, left);
    this.bottom = Math.max(0, bottom);
    this.right = Math.min(width, left + across);
    this.top = Math.min(height, bottom + up);
    if (!enabled.has('SCISSOR_TEST')) return;
    this.left = Math.max(this.left, scissor[0]!);
    this.bottom = Math.max(this.bottom, scissor[1]!);
    this.right = Math.min(this.right, scissor[0]! + scissor[2]!);
    this.top = Math.min(this.top, scissor[1]! + scissor[3]!);
  }

  private take(attributes: readonly AttributeReader[], vertex: number, copy: number): void {
    for (const { location, numbers, size, stride, offset, scale, divisor } of attributes) {
      const from = offset + stride * (divisor > 0 ? Math.floor(copy / divisor) : vertex);
      const to = 4 * location;
      // Set before the loop, so that parts the reader lacks keep them: three numbers of a position
      // get a w of 1.
      this.attributes[to + 1] = this.attributes[to + 2] = 0;
      this.attributes[to + 3] = 1;
      for (let part = 0; part < size; part++) {
        const value = scale * numbers[from + part]!;
        // With a scale of 1/127, a signed byte of -128 would come to about -1.008; it is held at
        // -1.
        this.attributes[to + part] = scale === 1 ? value : Math.max(-1, value);
      }
    }
  }

  /** On which sides of the view a corner lies outside; the last bit is for what lies behind the eye. */
  private sidesOf(corner: number): number {
    // Compares with w instead of dividing by it, which also works for corners with a w of zero or
    // less. A corner exactly on the near side counts as behind, in step with `start > 0` in
    // `clip`.
    const { corners } = this;
    const [x, y, z, w] = [corners[corner + X]!, corners[corner + Y]!, corners[corner + Z]!, corners[corner + W]!];
    return (
      (x > w ? 1 : 0) |
      (x < -w ? 2 : 0) |
      (y > w ? 4 : 0) |
      (y < -w ? 8 : 0) |
      (z > w ? 16 : 0) |
      (z <= -w ? BEHIND : 0)
    );
  }

  /** Cuts off what lies behind the eye. */
  private clip(a: number, b: number, c: number, spare: number): void {
    const [ofA, ofB, ofC] = [this.sidesOf(a), this.sidesOf(b), this.sidesOf(c)];
    // A bit that all three share means that the whole face lies beyond one side. Corners beyond
    // different sides may still span the view.
    if (ofA & ofB & ofC) return;
    if (!((ofA | ofB | ofC) & BEHIND)) {
      this.face(a, b, c);
      return;
    }
    const { corners } = this;
    const { stride } = this.program;
    // Above zero in front of the near side, zero on it, and linear along an edge.
    const ahead = (corner: number): number => corners[corner + Z]! + corners[corner + W]!;
    const given = [a, b, c];
    const kept: number[] = [];
    // Each face writes its new corners over those of the last one. An edge walk crosses the near
    // side at most twice, so two corners of room are enough.
    let free = spare;
    // Goes round the edges in order, so the kept corners turn the same way as the face. One corner
    // ahead leaves three, two leave four.
    given.forEach((from, index) => {
      const to = given[(index + 1) % 3]!;
      const [start, end] = [ahead(from), ahead(to)];
      if (start > 0) kept.push(from);
      if (start > 0 === end > 0) return;
      // How far along the edge the cut lies: 3 ahead and 1 behind give 3/(3+1), so 0.75. All
      // numbers may be mixed by this share because nothing has been divided by w yet.
      const share = start / (start - end);
      for (let part = 0; part < stride; part++) {
        corners[free + part] = corners[from + part]! + share * (corners[to + part]! - corners[from + part]!);
      }
      kept.push(free);
      free += stride;
    });
    // Four kept corners make the faces 0, 1, 2 and 0, 2, 3.
    for (let at = 2; at < kept.length; at++) this.face(kept[0]!, kept[at - 1]!, kept[at]!);
  }

  private screenX(corner: number): number {
    const [left, , width] = this.state.viewport as [number, number, number];
    // From -1 to 1 onto the viewport: 0.5 after the division, with left 0 and width 200, lands at
    // 150.
    return left + (0.5 + (0.5 * this.corners[corner + X]!) / this.corners[corner + W]!) * width;
  }

  private screenY(corner: number): number {
    const [, bottom, , height] = this.state.viewport as [number, number, number, number];
    return bottom + (0.5 + (0.5 * this.corners[corner + Y]!) / this.corners[corner + W]!) * height;
  }

  private depthOf(corner: number): number {
    return 0.5 + (0.5 * this.corners[corner + Z]!) / this.corners[corner + W]!;
  }

  private face(first: number, second: number, third: number): void {
    const { corners, state, pixel, at } = this;
    const a = first;
    let [b, c] = [second, third];
    const [ax, ay] = [this.screenX(a), this.screenY(a)];
    let [bx, by, cx, cy] = [this.screenX(b), this.screenY(b), this.screenX(c), this.screenY(c)];
    // Twice the area, above zero when the corners turn counter-clockwise, as rows go upward.
    let area = (bx - ax) * (cy - ay) - (by - ay) * (cx - ax);
    // Must be settled before the corners are swapped, for after that every area is above zero.
    const isFront = area > 0 === (state.frontFace === 'CCW');
    if (state.enabled.has('CULL_FACE') && isFront === (state.cullFace === 'FRONT')) return;
    // With all faces turning the same way, inside means a positive value at each of the three
    // edges.
    if (area < 0) [b, c, bx, by, cx, cy, area] = [c, b, cx, cy, bx, by, -area];
    // Just the pixels whose middle can lie inside: edges at 2.3 and 5.4 give columns 2 to 4, with
    // middles from 2.5 to 4.5.
    const from = Math.max(this.left, Math.ceil(Math.min(ax, bx, cx) - 0.5));
    const to = Math.min(this.right - 1, Math.floor(Math.max(ax, bx, cx) - 0.5));
    const low = Math.max(this.bottom, Math.ceil(Math.min(ay, by, cy) - 0.5));
    const high = Math.min(this.top - 1, Math.floor(Math.max(ay, by, cy) - 0.5));
    // Put as a negation so that NaN leaves here too. It also keeps the divisions by `area` below
    // from meeting a zero.
    if (!(area > 0 && from <= to && low <= high)) return;

    // `takeInner` reads the face from here, so it is filled after the swap and before the first
    // pixel.
    Object.assign(at, { a, b, c, ax, ay, bx, by, cx, cy, area });
    at.aw = 1 / corners[a + W]!;
    at.bw = 1 / corners[b + W]!;
    at.cw = 1 / corners[c + W]!;
    const [az, bz, cz] = [this.depthOf(a), this.depthOf(b), this.depthOf(c)];
    // Depth divided by w is linear on the screen, so two slopes and one corner give it for every
    // pixel.
    const slopeX = ((bz - az) * (cy - ay) - (cz - az) * (by - ay)) / area;
    const slopeY = ((cz - az) * (bx - ax) - (bz - az) * (cx - ax)) / area;
    const [factor, units] = state.enabled.has('POLYGON_OFFSET_FILL') ? state.offset : NO_OFFSET;
    const offset = factor * Math.max(Math.abs(slopeX), Math.abs(slopeY)) + units * 2 ** -24;
    // Each edge is named after the corner opposite. A neighbour that turns the same way runs along
    // the shared edge in the other direction, and `owns` is true for just one of the two.
    const [ownsA, ownsB, ownsC] = [owns(bx, by, cx, cy), owns(cx, cy, ax, ay), owns(ax, ay, bx, by)];
    pixel[4] = isFront ? 1 : 0;
    // What a neighbour tells rests on what the last pixel has told: the first one needs a second look.
    let looks = this.program.sites > 0 ? 2 : 0;
    for (let row = low; row <= high; row++) {
      for (let column = from; column <= to; column++) {
        const [x, y] = [column + 0.5, row + 0.5];
        const edgeA = (cx - bx) * (y - by) - (cy - by) * (x - bx);
        if (!(edgeA > 0 || (edgeA === 0 && ownsA))) continue;
        const edgeB = (ax - cx) * (y - cy) - (ay - cy) * (x - cx);
        if (!(edgeB > 0 || (edgeB === 0 && ownsB))) continue;
        const edgeC = (bx - ax) * (y - ay) - (by - ay) * (x - ax);
        if (!(edgeC > 0 || (edgeC === 0 && ownsC))) continue;
        const away = az + slopeX * (x - ax) + slopeY * (y - ay);
        // `away` is kept without offset or limits for the check against the far side; the limited
        // `depth` is what gets compared and stored.
        const depth = Math.min(1, Math.max(0, away + offset));
        if (away > 1 || !this.isInSight(column, row, depth)) continue;
        // The first visible pixel goes round twice: right, above, pixel, right, above. After it
        // `looks` is 1, so later pixels take right and above once. Each round ends with
        // `takeInner(x, y)`, which leaves the pixel's own values for `shade`.
        for (; looks > 0; looks--) {
          this.takeInner(x + 1, y);
          this.look('right');
          this.takeInner(x, y + 1);
          this.look('above');
          this.takeInner(x, y);
          if (looks > 1) this.look('pixel');
        }
        if (this.program.sites > 0) looks = 1;
        else this.takeInner(x, y);
        this.shade(column, row, depth);
      }
    }
  }

  /** What the face at hand has at a place of the screen. */
  private takeInner(x: number, y: number): void {
    const { corners, inner, pixel } = this;
    const { a, b, c, ax, ay, bx, by, cx, cy, aw, bw, cw, area } = this.at;
    const { stride, flat } = this.program;
    // Shares of the face by area, with the rest for a. For a neighbour just off the face they go
    // below 0 or above 1, which carries the values on in a straight line.
    const shareB = ((x - ax) * (cy - ay) - (y - ay) * (cx - ax)) / area;
    const shareC = ((bx - ax) * (y - ay) - (by - ay) * (x - ax)) / area;
    // Values are linear in space, not on the screen, so each share is weighted by 1/w and the sum
    // brought back to 1. Halfway between w of 1 and 3, the weights 1/2 and 1/6 become 0.75 and
    // 0.25.
    const ofA = (1 - shareB - shareC) * aw;
    const ofB = shareB * bw;
    const ofC = shareC * cw;
    const whole = 1 / (ofA + ofB + ofC);
    for (let part = CORNER_HEAD; part < stride; part++) {
      inner[part] = (ofA * corners[a + part]! + ofB * corners[b + part]! + ofC * corners[c + part]!) * whole;
    }
    for (const part of flat) inner[part] = corners[c + part]!;
    pixel[0] = x;
    pixel[1] = y;
    pixel[3] = 1 / whole;
  }

  private look(turn: Turn): void {
    // Runs the shader for what it tells the runtime; its result is ignored. The turn must go back
    // to `pixel`, as `shade` doesn't set it.
    this.runtime.turn = turn;
    this.program.runFragment(this.inner, this.pixel, this.colour);
    this.runtime.turn = 'pixel';
  }

  private isInSight(column: number, row: number, depth: number): boolean {
    const { depths, width } = this.canvas;
    return !depths || this.passes(depth, depths[row * width + column]!);
  }

  private shade(column: number, row: number, depth: number): void {
    const { canvas, state, colour, pixel } = this;
    // Set anew right before the run, since a look may have put the shader's own depth here.
    pixel[2] = depth;
    // A pixel that the shader leaves out changes neither depth nor colour.
    if (!this.program.runFragment(this.inner, pixel, colour)) return;
    const at = row * canvas.width + column;
    // Read back from `pixel`, where the shader may have replaced the depth. With DEPTH_TEST off
    // nothing is written.
    if (canvas.depths && state.writesDepth && state.enabled.has('DEPTH_TEST')) canvas.depths[at] = pixel[2]!;
    if (canvas.colours && state.writesColour) this.blend(canvas.colours, 4 * at);
  }

  private blend(colours: Float32Array, at: number): void {
    const { state, colour } = this;
    if (this.canvas.isBytes)
      for (let part = 0; part < 4; part++) colour[part] = Math.min(1, Math.max(0, colour[part]!));
    if (!state.enabled.has('BLEND')) {
      for (let part = 0; part < 4; part++) colours[at + part] = colour[part]!;
      return;
    }
    const [opacity, before] = [colour[3]!, colours[at + 3]!];
    for (let part = 0; part < 4; part++) {
      const [source, target] = [colour[part]!, colours[at + part]!];
      // What a factor's name stands for, for the part at hand; ZERO falls through to 0. With an
      // opacity of 0.25, ONE_MINUS_SRC_ALPHA gives 0.75.
      const share = (name: string): number => {
        const isRest = name.startsWith('ONE_MINUS_');
        const plain = isRest ? name.slice(10) : name;
        const whole =
          plain === 'ONE'
            ? 1
            : plain === 'SRC_ALPHA'
              ? opacity
              : plain === 'SRC_COLOR'
                ? source
                : plain === 'DST_COLOR'
                  ? target
                  : plain === 'DST_ALPHA'
                    ? before
                    : 0;
        return isRest ? 1 - whole : whole;
      };
      // The first two names serve red, green and blue, the last two the opacity.
      const [ofSource, ofTarget] = state.blend.slice(part < 3 ? 0 : 2) as [string, string];
      const [one, other] = [source * share(ofSource), target * share(ofTarget)];
      // MAX and MIN compare the plain values and pass over the factors. Adding a source of 1 at
      // 0.25 to a target of 0.2 at 0.75 gives 0.4.
      const sum =
        state.blendEquation === 'FUNC_ADD'
          ? one + other
          : state.blendEquation === 'MAX'
            ? Math.max(source, target)
            : state.blendEquation === 'MIN'
              ? Math.min(source, target)
              : state.blendEquation === 'FUNC_SUBTRACT'
                ? one - other
                : other - one;
      colours[at + part] = this.canvas.isBytes ? Math.min(1, Math.max(0, sum)) : sum;
    }
  }

  private point(corner: number): void {
    const { corners, pixel, program } = this;
    if (!(corners[corner + W]! > 0)) return;
    const [x, y, depth, size] = [
      this.screenX(corner),
      this.screenY(corner),
      this.depthOf(corner),
      corners[corner + POINT_SIZE]!,
    ];
    // The middle decides on depth for the whole point. Its x and y aren't checked, so a large
    // point still shows when its middle is off the canvas.
    if (!(depth >= 0 && depth <= 1)) return;
    // Once is enough: all pixels of a point share the values of its corner.
    this.takeCorner(corner);
    pixel[3] = 1 / corners[corner + W]!;
    const [left, low] = [x - size / 2, y - size / 2];
    // Rows and columns whose middles lie in the square: size 3 around 5.2 reaches from 3.7 to 6.7
    // and takes 4, 5 and 6.
    for (
      let row = Math.max(this.bottom, Math.ceil(low - 0.5));
      row <= Math.min(this.top - 1, low + size - 0.5);
      row++
    ) {
      for (
        let column = Math.max(this.left, Math.ceil(left - 0.5));
        column <= Math.min(this.right - 1, left + size - 0.5);
        column++
      ) {
        if (!this.isInSight(column, row, depth)) continue;
        // Places 5 and 6 run from 0 to 1 across the point, the second one downward from the top.
        const place = (beside: number, above: number) => {
          pixel[0] = column + 0.5;
          pixel[1] = row + 0.5;
          pixel[5] = (column + beside + 0.5 - left) / size;
          pixel[6] = 1 - (row + above + 0.5 - low) / size;
        };
        if (program.sites > 0) {
          place(1, 0);
          this.look('right');
          place(0, 1);
          this.look('above');
        }
        // Must come after the looks, which leave a neighbour's place in `pixel`.
        place(0, 0);
        this.shade(column, row, depth);
      }
    }
  }

  private takeCorner(corner: number): void {
    for (let part = CORNER_HEAD; part < this.program.stride; part++) this.inner[part] = this.corners[corner + part]!;
  }

  /** One pixel wide. */
  private line(from: number, to: number): void {
    const { corners, pixel, inner, program } = this;
    const ends = [from, to].map((corner) => corners[corner + Z]! + corners[corner + W]!) as [number, number];
    if (ends[0] <= 0 && ends[1] <= 0) return;
    // Cut off behind the eye.
    const limit = (end: number, other: number): number => (end > 0 ? 0 : (end - 1e-6) / (end - other));
    // Both are shares of the way from `from` to `to`. With -1 and 3 ahead, the start moves to just
    // over 0.25, a hair in front of the near side, and the end stays 1.
    const [start, end] = [limit(ends[0], ends[1]), 1 - limit(ends[1], ends[0])];
    const between = (part: number, share: number): number =>
      corners[from + part]! + share * (corners[to + part]! - corners[from + part]!);
    const [left, bottom, width, height] = this.state.viewport as [number, number, number, number];
    const place = (share: number): readonly [number, number, number] => {
      const w = between(W, share);
      return [
        left + (0.5 + (0.5 * between(X, share)) / w) * width,
        bottom + (0.5 + (0.5 * between(Y, share)) / w) * height,
        0.5 + (0.5 * between(Z, share)) / w,
      ];
    };
    const [one, other] = [place(start), place(end)];
    // One step for each pixel of the longer direction, so the line has no gaps.
    const steps = Math.ceil(Math.max(Math.abs(other[0] - one[0]), Math.abs(other[1] - one[1])));
    // Also leaves out lines whose places came out as NaN or far too long to walk.
    if (!(steps > 0 && steps < 1e5)) return;
    const [startW, endW] = [between(W, start), between(W, end)];
    for (let step = 0; step < steps; step++) {
      const seen = (step + 0.5) / steps;
      const column = Math.floor(one[0] + seen * (other[0] - one[0]));
      const row = Math.floor(one[1] + seen * (other[1] - one[1]));
      if (column < this.left || column >= this.right || row < this.bottom || row >= this.top) continue;
      const depth = one[2] + seen * (other[2] - one[2]);
      if (depth > 1 || !this.isInSight(column, row, depth)) continue;
      // Turns the share seen on the screen into the share in space: halfway between w of 1 and 3
      // is 0.5/(0.5+1.5), a quarter of the way.
      const share = start + ((end - start) * seen * startW) / (seen * startW + (1 - seen) * endW);
      for (let part = CORNER_HEAD; part < program.stride; part++) inner[part] = between(part, share);
      pixel[0] = column + 0.5;
      pixel[1] = row + 0.5;
      pixel[3] = 1 / between(W, share);
      this.shade(column, row, depth);
    }
  }
}
