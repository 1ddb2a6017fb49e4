const DEAD_ZONE = 0.18;

/**
 * The knob's offset from the pad's centre, in pixels with y downwards, as driving input. Up drives forward, left gives a
 * positive steer; the output rises evenly from the edge of the dead zone to the rim.
 */
export function joystickDrive(dx: number, dy: number, radius: number): { throttle: number; steer: number } {
  const distance = Math.hypot(dx, dy);
  if (distance <= DEAD_ZONE * radius) return { throttle: 0, steer: 0 };
  const strength = Math.min(1, (distance / radius - DEAD_ZONE) / (1 - DEAD_ZONE));
  return { throttle: (-dy / distance) * strength, steer: (-dx / distance) * strength };
}
