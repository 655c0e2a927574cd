import { Injectable, Injector, inject, type Type } from '@angular/core';

interface Look {
  /** Its size: "modal-50", "almostFullSizeModal" and so on; see components.css. */
  cssClass?: string;
  inputs?: Record<string, unknown>;
  /** A tap beside it closes it. */
  closesOutside?: boolean;
}

/** Opens pages above the current one. */
@Injectable({ providedIn: 'root' })
export class Modals {
  private readonly injector = inject(Injector);

  /** What the page was dismissed with; undefined when it was closed otherwise. */
  async open<Result>(component: Type<unknown>, { cssClass, inputs, closesOutside = false }: Look = {}): Promise<Result | undefined> {
    const { ModalController } = await import('@ionic/angular/modal-controller');
    const modal = await this.injector.get(ModalController).create({
      component,
      backdropDismiss: closesOutside,
      ...(cssClass && { cssClass }),
      ...(inputs && { componentProps: inputs }),
    });
    await modal.present();
    const { data } = await modal.onDidDismiss<Result>();
    return data;
  }

  /** Closes the topmost page with its answer. */
  async dismiss(answer?: unknown): Promise<void> {
    const { ModalController } = await import('@ionic/angular/modal-controller');
    await this.injector.get(ModalController).dismiss(answer);
  }
}
