import { ErrorHandler, Injectable, inject } from '@angular/core';
import { MissingScripts } from '#platform/missing-scripts';

/** For what nobody caught. */
@Injectable()
export class UncaughtErrors extends ErrorHandler {
  private readonly scripts = inject(MissingScripts);

  override handleError(error: unknown): void {
    this.scripts.notice(error);
    super.handleError(error);
  }
}
