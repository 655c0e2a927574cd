import { DestroyRef, inject, signal, type Signal } from '@angular/core';
import type { Observable, Subscription } from 'rxjs';
import { Freshness, type Reading } from '#core/freshness';
import type { PanelListEntry } from './panel-list-entry.ts';

/** "refused": the cloud wants the user's password. */
export type Problem = 'failed' | 'refused';
export interface Listed<Entry> {
  status: 'loading' | 'ready' | Problem;
  entries: readonly Entry[];
  /** When the entries were read, once they are old. */
  since?: Date;
}

/** A part of the list that is read, followed and repeated by itself. What it has shown stays until there is something newer. */
export class SystemsSource<Entry extends PanelListEntry> implements Reading {
  private readonly listed = signal<Listed<Entry>>({ status: 'loading', entries: [] });
  readonly state: Signal<Listed<Entry>> = this.listed;
  readonly isRunning = signal(false);
  shown = Infinity;
  tried = Infinity;
  private subscription?: Subscription;

  constructor(
    private readonly read: () => Observable<readonly Entry[] | Problem>,
    private readonly onError: (error: unknown) => void,
  ) {
    inject(Freshness).follow(this);
    inject(DestroyRef).onDestroy(() => this.subscription?.unsubscribe());
  }

  /** The cloud would refuse the same password again. */
  renews(): boolean {
    return this.state().status !== 'refused';
  }

  run(): void {
    this.change('loading');
    this.renew();
  }

  /** Nobody asked for it: what is shown stays as it is meanwhile. */
  renew(): void {
    const began = Date.now();
    this.tried = began;
    this.isRunning.set(true);
    this.subscription?.unsubscribe();
    this.subscription = this.read().subscribe({
      next: answer => {
        this.isRunning.set(false);
        if (typeof answer === 'string') return this.fail(answer);
        this.shown = began;
        this.listed.set({ status: 'ready', entries: answer });
      },
      error: error => {
        this.isRunning.set(false);
        this.fail('failed');
        this.onError(error);
      },
    });
  }

  markOld(): void {
    this.listed.update(old => (old.since || !Number.isFinite(this.shown) ? old : { ...old, since: new Date(this.shown) }));
  }

  private fail(problem: Problem): void {
    this.markOld();
    this.change(problem);
  }

  private change(status: Listed<Entry>['status']): void {
    this.listed.update(old => ({ ...old, status }));
  }
}
