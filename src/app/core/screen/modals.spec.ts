import { Component, EnvironmentInjector, createEnvironmentInjector, inject, input } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { oneAtATime } from '#core/changing/one-at-a-time';
import { appear, frame } from '#testing/page';
import { ENDED, Modals, ownModal } from './modals.ts';

@Component({ selector: 'app-picture', template: 'A picture' })
class PicturePage {
  readonly own = ownModal<string>();
}

it('opens a page once when it is tapped twice, and again later', async () => {
  TestBed.configureTestingModule({ providers: frame() });
  const modals = TestBed.inject(Modals);
  for (const answer of ['first', 'second']) {
    const opened = modals.open(PicturePage, {});
    expect(await modals.open(PicturePage, {})).toBeUndefined();
    await appear(document.body, 'ion-modal', 'A picture');
    await vi.waitFor(async () => expect(await modals.top()).toBeDefined(), { timeout: 10_000 });
    expect(document.querySelectorAll('ion-modal')).toHaveLength(1);
    await (await modals.top())!.dismiss(answer);
    expect(await opened).toBe(answer);
  }
});

it('opens nothing for a panel that has gone meanwhile', async () => {
  TestBed.configureTestingModule({ providers: frame() });
  const panel = createEnvironmentInjector([Modals], TestBed.inject(EnvironmentInjector));
  const modals = panel.get(Modals);
  panel.destroy();
  expect(await modals.open(PicturePage, {})).toBeUndefined();
  expect(document.querySelector('ion-modal:not(.overlay-hidden)')).toBeNull();
});

it.each([
  ['at once', undefined],
  ['while it opens', 'ion-modal'],
  ['when it is open', 'ion-modal:not(.overlay-hidden)'],
])('leaves no window of a panel that goes %s', async (_, seen) => {
  TestBed.configureTestingModule({ providers: frame() });
  const panel = createEnvironmentInjector([Modals], TestBed.inject(EnvironmentInjector));
  const opened = panel.get(Modals).open(PicturePage, {});
  if (seen) await vi.waitFor(() => expect(document.querySelector(seen)).not.toBeNull(), { interval: 1, timeout: 10_000 });
  panel.destroy();
  expect(await opened).toBeUndefined();
  expect(document.querySelector('ion-modal:not(.overlay-hidden)')).toBeNull();
});

/** Opens another page, and answers when that one did. */
@Component({ selector: 'app-album', template: 'An album' })
class AlbumPage {
  readonly own = ownModal<'CHANGED'>();
  private readonly modals = inject(Modals);

  constructor() {
    void this.modals.open(SavingPage, {}).then(async name => void (name && (await this.own.close('CHANGED'))));
  }
}

let finish: () => void;
@Component({ selector: 'app-saving', template: 'Saving' })
class SavingPage {
  readonly own = ownModal<string>();
  private readonly work = this.own.finishes(oneAtATime<'save'>());

  constructor() {
    void this.work.run('save', async () => {
      await new Promise<void>(resolve => (finish = resolve));
      await this.own.close('saved');
    });
  }
}

describe('a page that is closed while it saves', () => {
  let page: HTMLElement;
  beforeEach(() => {
    TestBed.configureTestingModule({ providers: frame() });
    document.body.insertAdjacentHTML('beforeend', '<ion-router-outlet><div class="ion-page"></div></ion-router-outlet>');
    page = document.querySelector<HTMLElement>('ion-router-outlet > .ion-page')!;
  });
  afterEach(() => page.parentElement!.remove());

  const close = async (text: string, role?: string) => {
    const modal = (await appear(document.body, 'ion-modal', text)) as HTMLIonModalElement;
    await vi.waitFor(async () => expect(await TestBed.inject(Modals).top()).toBe(modal), { timeout: 10_000 });
    expect(await modal.dismiss(undefined, role)).toBe(true);
  };

  it('has its answer awaited by the page below, which is closed, too', async () => {
    const answer = TestBed.inject(Modals).open(AlbumPage, {});
    await close('Saving');
    await close('An album');
    finish();
    expect(await answer).toBe('CHANGED');
  });

  it.each<[string, string | undefined, () => void]>([
    ['the session ends', ENDED, () => undefined],
    ['people are on another page by then', undefined, () => page.classList.add('ion-page-hidden')],
    ['its page has gone', undefined, () => page.remove()],
  ])('answers nothing when %s', async (_, role, leave) => {
    const outlet = page.parentElement!;
    const answer = TestBed.inject(Modals).open(SavingPage, {});
    await close('Saving', role);
    leave();
    if (role !== ENDED) finish();
    expect(await answer).toBeUndefined();
    outlet.append(page);
  });
});

@Component({ selector: 'app-room', template: '' })
class RoomPage {
  readonly own = ownModal<'CHANGED'>();
  readonly room = input.required<string>();
  readonly group = input<string>();
}

it('takes only what the page declares, and gives only its answers', () => {
  const modals = { open: vi.fn(async () => undefined) } as unknown as Modals;
  void modals.open(RoomPage, { room: 'Hall' }).then(answer => answer === 'CHANGED');
  // @ts-expect-error -- the room is missing
  void modals.open(RoomPage, {});
  // @ts-expect-error -- a room has no number
  void modals.open(RoomPage, { room: 7 });
  // @ts-expect-error -- it never answers that
  void modals.open(RoomPage, { room: 'Hall' }).then(answer => answer === 'DELETED');
  expect(modals.open).toHaveBeenCalledTimes(4);
});
