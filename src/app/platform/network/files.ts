import { Injectable } from '@angular/core';

const load = async () => {
  const [sdk, { firebaseApp }, { localClouds }] = await Promise.all([
    import('firebase/storage'),
    import('./firebase-app.ts'),
    import('#platform/local-clouds'),
  ]);
  const local = await localClouds();
  await import('./firebase-auth.ts');
  const storage = sdk.getStorage(firebaseApp);
  storage.maxOperationRetryTime = 10_000;
  storage.maxUploadRetryTime = 30_000;
  if (local) sdk.connectStorageEmulator(storage, 'localhost', local.files);
  return { ...sdk, storage };
};

/** The product's file storage. */
@Injectable({ providedIn: 'root' })
export class Files {
  private sdk?: ReturnType<typeof load>;

  /** Download addresses of the files in a folder. */
  async list(folder: string): Promise<string[]> {
    const { storage, ref, listAll, getDownloadURL } = await this.load();
    const { items } = await listAll(ref(storage, folder));
    return Promise.all(items.map(item => getDownloadURL(item)));
  }

  async upload(path: string, content: Blob): Promise<void> {
    const { storage, ref, uploadBytes } = await this.load();
    await uploadBytes(ref(storage, path), content, { contentType: content.type });
  }

  /** By its path or its download address. One that is gone already counts as deleted. */
  async delete(path: string): Promise<void> {
    const { storage, ref, deleteObject } = await this.load();
    await deleteObject(ref(storage, path)).catch(error => {
      if (error.code !== 'storage/object-not-found') throw error;
    });
  }

  private load(): ReturnType<typeof load> {
    return (this.sdk ??= load().catch(error => {
      this.sdk = undefined; // the next try may have a connection
      throw error;
    }));
  }
}
