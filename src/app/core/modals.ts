import { EnvironmentInjector, Injectable, Injector, inject, runInInjectionContext, type Type } from '@angular/core';
import type { ModalController } from '@ionic/angular/modal-controller';

interface Look {
  /** Its size: "modal-50", "almostFullSizeModal" and so on; see components.css. */
  cssClass?: string;
  inputs?: Record<string, unknown>;
  /** A tap beside it closes it. */
  closesOutside?: boolean;
}

export interface Outcome<Result> {
  data?: Result;
  role?: string;
}

/** Made with the first modal, for all. */
@Injectable({ providedIn: 'root' })
class Shared {
  controller?: ModalController;
}

/**
 * Pages above the current one. Ionic's part for them is loaded with the first. An open panel has its own, so that the pages
 * which open over its pages find what belongs to that panel.
 */
@Injectable({ providedIn: 'root' })
export class Modals {
  private readonly environment = inject(EnvironmentInjector);
  private readonly shared = inject(Shared);
  private readonly injector = inject(Injector);
  private readonly opening = new Set<Type<unknown>>();

  /** What the page was dismissed with; undefined when it was closed otherwise. */
  async open<Result>(component: Type<unknown>, look?: Look): Promise<Result | undefined> {
    return (await this.openForOutcome<Result>(component, look)).data;
  }

  /**
   * For pages that also tell a role: see modal-dismiss-code.ts. Both are missing when the page was closed otherwise, and for a
   * second tap, which doesn't open it twice.
   */
  async openForOutcome<Result>(component: Type<unknown>, look: Look = {}): Promise<Outcome<Result>> {
    if (this.opening.has(component)) return {};
    this.opening.add(component);
    const modal = await this.present(component, look).finally(() => this.opening.delete(component));
    const { data, role } = await modal.onDidDismiss<Result>();
    // The framework's own roles mean nothing to pages.
    return { ...(data !== undefined && { data }), ...(role && role !== 'backdrop' && role !== 'gesture' && { role }) };
  }

  private async present(component: Type<unknown>, { cssClass, inputs, closesOutside = false }: Look): Promise<HTMLIonModalElement> {
    const { ModalController } = await import('@ionic/angular/modal-controller');
    this.shared.controller ??= runInInjectionContext(this.environment, () => new ModalController());
    const modal = await this.shared.controller.create({
      component,
      injector: this.injector,
      backdropDismiss: closesOutside,
      ...(cssClass && { cssClass }),
      ...(inputs && { componentProps: inputs }),
    });
    modal.addEventListener('ionModalWillPresent', () => nameOf(modal)); // before it gets the focus
    await modal.present();
    nameOf(modal); // a title that came later
    return modal;
  }

  /** For the page itself: closes it with its answer. */
  async dismiss(answer?: unknown, role?: string): Promise<void> {
    await (await this.top())?.dismiss(answer, role);
  }

  /** The topmost one, if any is open. */
  async top(): Promise<HTMLIonModalElement | undefined> {
    return this.shared.controller?.getTop();
  }
}

/** For screen readers, which announce what opened. */
function nameOf(modal: HTMLIonModalElement): void {
  const title = modal.querySelector('ion-title, h1, h2')?.textContent.trim();
  if (title) modal.shadowRoot?.querySelector('[role=dialog]')?.setAttribute('aria-label', title);
}
