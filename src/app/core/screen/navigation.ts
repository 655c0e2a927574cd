import { Injectable, inject } from '@angular/core';
import { NavController } from '@ionic/angular/nav-controller';

/** Ways between the top-level screens, and between the pages of a panel. */
@Injectable({ providedIn: 'root' })
export class Navigation {
  private readonly controller = inject(NavController);

  /** The page becomes the only one: nothing is left to go back to, and what was open ends. */
  async toRoot(path: string, query?: Record<string, string>): Promise<boolean> {
    return await this.controller.navigateRoot(path, { replaceUrl: true, animated: false, ...(query && { queryParams: query }) });
  }

  back(): void {
    this.controller.back();
  }
}
