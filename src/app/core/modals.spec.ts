import { Component, EnvironmentInjector, createEnvironmentInjector, input } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { appear, frame } from '#testing/page';
import { Modals, ownModal } from './modals.ts';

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
