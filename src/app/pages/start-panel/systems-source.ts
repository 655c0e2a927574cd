import { DestroyRef, inject, signal, type Signal } from '@angular/core';
import type { Observable, Subscription } from 'rxjs';
import type { PanelListEntry } from './panel-list-entry.ts';

/** "refused": the cloud wants the user's password. */
export type Problem = 'failed' | 'refused';
export interface Listed<Entry> {
  status: 'loading' | 'ready' | Problem;
  entries: readonly Entry[];
}

/** A part of the list that is read, followed and repeated by itself. What it has shown stays until there is something newer. */
export class SystemsSource<Entry extends PanelListEntry> {
  private readonly listed = signal<Listed<Entry>>({ status: 'loading', entries: [] });
  readonly state: Signal<Listed<Entry>> = this.listed;
  private subscription?: Subscription;

  constructor(
    private readonly read: () => Observable<readonly Entry[] | Problem>,
    private readonly onError: (error: unknown) => void,
  ) {
    inject(DestroyRef).onDestroy(() => this.subscription?.unsubscribe());
  }

  run(): void {
    this.subscription?.unsubscribe();
    this.change('loading');
    this.subscription = this.read().subscribe({
      next: answer => (typeof answer === 'string' ? this.change(answer) : this.listed.set({ status: 'ready', entries: answer })),
      error: error => {
        this.change('failed');
        this.onError(error);
      },
    });
  }

  private change(status: Listed<Entry>['status']): void {
    this.listed.update(({ entries }) => ({ status, entries }));
  }
}
