import { Body, Vec3, type World } from 'cannon-es';

/**
 * The forces that callers added for a whole fixed step. cannon-es clears them after each part of a split step, and
 * whatever they hold up would sink: an airship, a rocket on its thrust.
 */
export class StepForces {
  private readonly pushed: { body: Body; force: Vec3; torque: Vec3 }[] = [];
  private count = 0;

  note({ bodies }: World): void {
    this.count = 0;
    for (const body of bodies) {
      if (body.type !== Body.DYNAMIC || (body.force.isZero() && body.torque.isZero())) continue;
      const entry = this.pushed[this.count] ?? { body, force: new Vec3(), torque: new Vec3() };
      entry.body = body;
      entry.force.copy(body.force);
      entry.torque.copy(body.torque);
      this.pushed[this.count++] = entry;
    }
  }

  repeat(): void {
    for (let index = 0; index < this.count; index++) {
      const { body, force, torque } = this.pushed[index] as (typeof this.pushed)[number];
      body.force.vadd(force, body.force);
      body.torque.vadd(torque, body.torque);
    }
  }
}
