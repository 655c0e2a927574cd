import { EnvironmentInjector, Injectable, inject, runInInjectionContext, type Type } from '@angular/core';
import type { ModalController } from '@ionic/angular/modal-controller';

interface Look {
  /** Its size: "modal-50", "almostFullSizeModal" and so on; see components.css. */
  cssClass?: string;
  inputs?: Record<string, unknown>;
  /** A tap beside it closes it. */
  closesOutside?: boolean;
}

/** Pages above the current one. Ionic's part for them is loaded with the first. */
@Injectable({ providedIn: 'root' })
export class Modals {
  private readonly injector = inject(EnvironmentInjector);
  private controller?: ModalController;

  /** What the page was dismissed with; undefined when it was closed otherwise. */
  async open<Result>(component: Type<unknown>, { cssClass, inputs, closesOutside = false }: Look = {}): Promise<Result | undefined> {
    const { ModalController } = await import('@ionic/angular/modal-controller');
    this.controller ??= runInInjectionContext(this.injector, () => new ModalController());
    const modal = await this.controller.create({
      component,
      backdropDismiss: closesOutside,
      ...(cssClass && { cssClass }),
      ...(inputs && { componentProps: inputs }),
    });
    await modal.present();
    const { data } = await modal.onDidDismiss<Result>();
    return data;
  }

  /** For the page itself: closes it with its answer. */
  async dismiss(answer?: unknown): Promise<void> {
    await (await this.top())?.dismiss(answer);
  }

  /** The topmost one, if any is open. */
  async top(): Promise<HTMLIonModalElement | undefined> {
    return this.controller?.getTop();
  }
}
