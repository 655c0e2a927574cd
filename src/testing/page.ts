import { ApplicationRef, inject, provideAppInitializer, type EnvironmentProviders, type Provider, type Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { IonModalToken } from '@ionic/angular/common';
import { vi } from 'vitest';
import { AccountService } from '#core/accounts/account.service';
import { AppLog } from '#core/records/app-log';
import type { AccountRecord } from '#core/records/records';
import { Overlays } from '#core/screen/overlays';
import { markup, type Message } from '#core/texts/markup';
import { TranslateService } from '#core/texts/translate.service';
import { PANEL_PROVIDERS } from '#panel/providers';
import { provideIonic } from '../app/ionic.ts';
import en from '../assets/i18n/en.json';

/** What the app told the user and its log, in place of the real toasts, questions and documents. */
export class Told {
  readonly toasts: string[] = [];
  /** And alerts. */
  readonly questions: string[] = [];
  readonly log: { title: unknown; subtitle: unknown; type: string }[] = [];
  /** The user's next answers; "yes" when there are none left. */
  readonly answers: boolean[] = [];
  /** What the user types next when asked; with none left, the question is cancelled. */
  readonly typed: Record<string, string>[] = [];
}

interface Surroundings {
  /** Stand-ins of the page's services. */
  providers?: (Provider | EnvironmentProviders)[];
  inputs?: Record<string, unknown>;
}

/** Shows a page or a view as the app does, in English, and enters it. Returns its element. */
export async function enterPage<T extends object>(page: Type<T>, { providers = [], inputs = {} }: Surroundings = {}): Promise<HTMLElement> {
  TestBed.configureTestingModule({ providers: [...frame(), ...providers] });
  const fixture = TestBed.createComponent(page);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  await settle();
  (fixture.componentInstance as { ionViewWillEnter?(): void }).ionViewWillEnter?.();
  await settle();
  return fixture.nativeElement as HTMLElement;
}

/** What every test of the app's services needs around them: English texts, and nothing that reaches the backend. */
export const frame = (): (Provider | EnvironmentProviders)[] => [
  provideRouter([]),
  provideIonic({ mode: 'md', animated: false, useSetInputAPI: true, innerHTMLTemplatesEnabled: true }),
  provideAppInitializer(() => inject(TranslateService).translation.set(en)),
  Told,
  { provide: Overlays, useFactory: (told: Told) => overlays(told), deps: [Told] },
  { provide: AppLog, useFactory: (told: Told) => log(told), deps: [Told] },
  PANEL_PROVIDERS,
];

/** As after a completed sign-in. */
export const signedIn = (user: AccountRecord): Promise<void> => TestBed.inject(AccountService).begin(user);

/** For a page that opens as a modal: tells with what it was closed. */
export const inModal = (closed: (...answer: unknown[]) => void): Provider => ({
  provide: IonModalToken,
  useValue: { dismiss: async (answer?: unknown, role?: string) => closed(...(role ? [answer, role] : answer === undefined ? [] : [answer])) },
});

export const told = (): Told => TestBed.inject(Told);

/** Until nothing is being read or drawn any more. Works with fake timers, too; those that wait longer go on waiting. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 3; turn++) {
    await (vi.isFakeTimers() ? vi.advanceTimersByTimeAsync(0) : new Promise(resolve => setTimeout(resolve)));
    await TestBed.inject(ApplicationRef).whenStable();
  }
}

/** The first element that fits, holds the text and doesn't stand in an overlay that is still closed. Modals stand in `document.body`. */
export function find(within: ParentNode, selector: string, text = ''): HTMLElement {
  const found = [...within.querySelectorAll<HTMLElement>(selector)].find(element => element.textContent.includes(text) && !element.closest('.overlay-hidden'));
  if (!found) throw new Error(`No ${selector} ${text && `with "${text}" `}in: ${(within as Element).textContent}`);
  return found;
}

/** As `find`, and waits for what is still being opened. The first overlay of a file takes a while. */
export function appear(within: ParentNode, selector: string, text?: string): Promise<HTMLElement> {
  return vi.waitFor(() => find(within, selector, text), { timeout: 15_000 });
}

export async function click(within: ParentNode, selector: string, text?: string): Promise<void> {
  (await appear(within, selector, text)).click();
  await settle();
}

/** Types into a field, in place of what it holds. */
export async function type(within: ParentNode, selector: string, text: string): Promise<void> {
  const field = find(within, selector);
  const input = field.querySelector<HTMLInputElement>('input, textarea') ?? (field as HTMLInputElement);
  input.value = text;
  input.dispatchEvent(new Event('input', { bubbles: true }));
  input.dispatchEvent(new Event('blur'));
  await settle();
}

function overlays(told: Told): Partial<Overlays> {
  return {
    showToast: message => void told.toasts.push(markup(message)),
    showNews: text => void told.toasts.push(text),
    presentLoading: async () => undefined,
    dismissLoading: async () => true,
    presentConfirmALert: async (header, message: Message = '', _okOnly, subHeader = '') => {
      told.questions.push([header, subHeader, markup(message)].filter(Boolean).join('\n'));
      return told.answers.shift() ?? true;
    },
    presentDelete: async message => {
      told.questions.push(markup(message));
      return told.answers.shift() ?? true;
    },
    presentInputs: async (header, _fields, { accept = () => true } = {}) => {
      told.questions.push(header);
      for (let typed = told.typed.shift(); typed; typed = told.typed.shift()) if (await accept(typed as never)) return typed as never;
      return undefined;
    },
    showAlert: async (header, subHeader) => void told.questions.push(`${header}\n${subHeader}`),
    endQuestions: async () => undefined,
    closeModal: async () => undefined,
    closeTopModal: async () => false,
  };
}

function log(told: Told): Partial<AppLog> {
  const nothing = () => undefined;
  return {
    add: async (title, subtitle = null, type = 'info') => void told.log.push({ title, subtitle, type }),
    set: nothing,
    forget: nothing,
    setUserId: async () => undefined,
    logAnalytics: async () => undefined,
    provider: null,
    versionNumber: '3.0.0',
  };
}
