import type { Mesh } from 'three';
import type { DecorRecording } from '../../../models/kit/box-batch';
import type { FactoryRecord, RecordFactory } from '../../contracts/structure-context';

/** What was built on the flat map and by whom, kept while a globe is to be made from it. */
export class WorldRecording implements DecorRecording {
  readonly decor: Mesh[] = [];
  readonly factories: FactoryRecord[] = [];

  constructor(public recording: boolean) {}

  readonly recordFactory: RecordFactory = (factory, args, result) => {
    if (this.recording) this.factories.push({ factory, args, result });
    return result;
  };

  /** What was recorded is let go: by now it has been written down. */
  stop(): void {
    this.recording = false;
    this.decor.length = 0;
    this.factories.length = 0;
  }
}
