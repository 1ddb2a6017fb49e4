/** Decides, once a page, that the device is too slow for a wide map. */
export class SlowDeviceMonitor {
  readonly windowSeconds: number;
  /** Seconds of play that are not judged. */
  readonly warmup: number;
  /** Frames per second. */
  readonly threshold: number;
  /** Slow windows in a row that decide. */
  readonly requiredWindows: number;
  time = 0;
  windowTime = 0;
  frames = 0;
  slowWindows = 0;
  /** Of the last whole window. */
  fps: number | null = null;
  recommended = false;

  constructor({ windowSeconds = 4, warmup = 8, threshold = 23, requiredWindows = 3 } = {}) {
    this.windowSeconds = windowSeconds;
    this.warmup = warmup;
    this.threshold = threshold;
    this.requiredWindows = requiredWindows;
  }

  reset(): void {
    this.time = this.windowTime = this.frames = this.slowWindows = 0;
    this.fps = null;
    this.recommended = false;
  }

  /** Takes one frame's time in seconds; true on the one frame that decides. */
  sample(dt: number, { active = true, visible = true, wide = true } = {}): boolean {
    // A pause or a gap says nothing about the device: whatever was measured before it is void.
    if (!active || !visible || !wide || !(dt > 0 && dt <= 4)) {
      this.windowTime = this.frames = this.slowWindows = 0;
      return false;
    }
    this.time += dt;
    if (this.time < this.warmup) return false;
    this.windowTime += dt;
    this.frames++;
    if (this.windowTime < this.windowSeconds) return false;
    this.fps = this.frames / this.windowTime;
    this.windowTime = this.frames = 0;
    this.slowWindows = this.fps < this.threshold ? this.slowWindows + 1 : 0;
    if (this.recommended || this.slowWindows < this.requiredWindows) return false;
    this.recommended = true;
    return true;
  }

  state() {
    return { fps: this.fps, slowWindows: this.slowWindows, recommended: this.recommended };
  }
}
