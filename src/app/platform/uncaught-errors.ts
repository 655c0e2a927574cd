import { ErrorHandler, Injectable, inject } from '@angular/core';
import { MissingScripts } from './missing-scripts.ts';

/** For what nobody caught. */
@Injectable()
export class UncaughtErrors extends ErrorHandler {
  private readonly scripts = inject(MissingScripts);

  override handleError(error: unknown): void {
    this.scripts.notice(error);
    super.handleError(error);
  }
}
