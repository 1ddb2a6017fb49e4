import type { AnimationClip, Object3D } from 'three';
import { GLTFExporter } from 'three/addons/exporters/GLTFExporter.js';

/** The exporter reads blobs the browser's way. */
class BlobReader {
  result: ArrayBuffer | null = null;
  onloadend: (() => void) | null = null;

  readAsArrayBuffer(blob: Blob): void {
    void blob.arrayBuffer().then((bytes) => {
      this.result = bytes;
      this.onloadend?.();
    });
  }
}

/** One binary glTF file; the same scene gives the same bytes. */
export async function modelFile(scene: Object3D, animations: AnimationClip[] = []): Promise<Uint8Array> {
  Object.assign(globalThis, { FileReader: BlobReader });
  return new Uint8Array((await new GLTFExporter().parseAsync(scene, { binary: true, animations })) as ArrayBuffer);
}
