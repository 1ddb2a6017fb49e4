import type { Mesh } from 'three';
import { flatLength } from '../../math/scalars';
import type { TrackBelt } from './tank-rig';

interface Place {
  y: number;
  z: number;
  /** Turn about x; 0 for a shoe that lies flat under the tank. */
  tilt: number;
}

const isVisible = ({ visible }: Mesh): boolean => visible;

/**
 * Runs the shoes of one track along with its wheels. All shoes look the same, so each only travels to where the next
 * one stood and starts again: the track goes round without a shoe ever leaving its place in the row.
 */
export class RunningTrack {
  private readonly places: readonly Place[];
  /** Radians that the wheels turn until every shoe has reached the next one's place. */
  private readonly step: number;
  private turn = 0;

  /** The row ends under the fenders at either end; the model file tells each link's tilt. */
  constructor(
    private readonly track: Pick<TrackBelt, 'belt' | 'links' | 'baseHeight'>,
    private readonly wheel: Mesh,
  ) {
    const rest = track.links.map(({ position, userData }) => ({ y: position.y, z: position.z, tilt: userData.tilt }));
    const [beforeLast, last] = rest.slice(-2) as [Place, Place];
    this.places = [...rest, { y: 2 * last.y - beforeLast.y, z: 2 * last.z - beforeLast.z, tilt: last.tilt }];
    const [onGround, next] = rest.slice(rest.length / 2) as [Place, Place];
    this.step = flatLength(next.z - onGround.z, next.y - onGround.y) / (wheel.scale.y / 2);
    this.pose(0);
  }

  /** A torn track, which is drawn flatter, lies still; so do shoes that nobody sees. */
  update(): void {
    if (this.track.belt.scale.y !== this.track.baseHeight) return;
    const turn = this.wheel.rotation.x;
    if (turn === this.turn || !this.track.links.some(isVisible)) return;
    this.turn = turn;
    this.pose(turn / this.step - Math.floor(turn / this.step));
  }

  private pose(share: number): void {
    const { places } = this;
    const { links } = this.track;
    // A cubic curve through both places, along the track at either end, keeps the shoes on the wheels' rims.
    const start = (1 + 2 * share) * (1 - share) ** 2;
    const end = 1 - start;
    const leave = share * (1 - share) ** 2;
    const arrive = share * share * (share - 1);
    for (let index = 0; index < links.length; index++) {
      const link = links[index]!;
      const from = places[index]!;
      const to = places[index + 1]!;
      const reach = flatLength(to.z - from.z, to.y - from.y);
      link.position.z =
        start * from.z + end * to.z - reach * (leave * Math.cos(from.tilt) + arrive * Math.cos(to.tilt));
      link.position.y =
        start * from.y + end * to.y + reach * (leave * Math.sin(from.tilt) + arrive * Math.sin(to.tilt));
      link.rotation.x = from.tilt + (to.tilt - from.tilt) * share;
    }
  }
}
