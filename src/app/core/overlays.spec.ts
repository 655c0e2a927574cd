import { TestBed } from '@angular/core/testing';
import { ToastController } from '@ionic/angular/toast-controller';
import { appear, click, frame, settle } from '#testing/page';
import { Overlays } from './overlays.ts';

/** Toasts as the framework shows them, without the look. */
class Toasts {
  readonly shown: string[] = [];
  fails = false;

  async create({ message, duration }: { message: string; duration: number }) {
    if (this.fails) throw new Error('No toast');
    return Object.assign(document.createElement('div'), {
      present: async () => void this.shown.push(message),
      onDidDismiss: () => new Promise(resolve => setTimeout(resolve, duration)),
    });
  }
}

let overlays: Overlays;
const toasts = () => TestBed.inject(ToastController) as unknown as Toasts;

beforeEach(() => {
  TestBed.configureTestingModule({ providers: [...frame(), Overlays, { provide: ToastController, useClass: Toasts }] });
  overlays = TestBed.inject(Overlays);
});

describe('toasts', () => {
  beforeEach(() => void vi.useFakeTimers());

  it.each<[string, asked: string[], shown: string[]]>([
    ['one after the other', ['X', 'Y', 'Z'], ['X', 'Y', 'Z']],
    ['once when the same is asked for twice', ['X', 'X'], ['X']],
    ['again when another one came between', ['X', 'Y', 'X'], ['X', 'Y', 'X']],
    ['as text, whatever a name holds', ['<img src=x onerror=alert(1)>'], ['&lt;img src=x onerror=alert(1)&gt;']],
  ])('are shown %s', async (_, asked, shown) => {
    for (const text of asked) overlays.showToast(text, 2000);
    for (let count = 1; count <= shown.length; count++) {
      await vi.advanceTimersByTimeAsync(1999);
      expect(toasts().shown).toEqual(shown.slice(0, count));
      await vi.advanceTimersByTimeAsync(1);
    }
    await vi.advanceTimersByTimeAsync(10_000);
    expect(toasts().shown).toEqual(shown);
  });

  it('with news wait for others, too, but who listens hears them at once', async () => {
    overlays.showToast('X', 2000);
    overlays.showNews('Alarm in the hall');
    expect(document.getElementById('heard')!.textContent).toBe('Alarm in the hall');
    await vi.advanceTimersByTimeAsync(1999);
    expect(toasts().shown).toEqual(['X']);
    await vi.advanceTimersByTimeAsync(1);
    expect(toasts().shown).toEqual(['X', 'Alarm in the hall']);
  });

  it('come again once they have gone, and after one that failed', async () => {
    overlays.showToast('X');
    await vi.advanceTimersByTimeAsync(1500);
    toasts().fails = true;
    vi.spyOn(console, 'error').mockReturnValue();
    overlays.showToast('X');
    await vi.advanceTimersByTimeAsync(0);
    toasts().fails = false;
    overlays.showToast('X');
    await vi.advanceTimersByTimeAsync(0);
    expect(toasts().shown).toEqual(['X', 'X']);
  });
});

it.each([
  ['Yes', true],
  ['No', false],
])('asks, and the answer %s is %s', async (button, answer) => {
  const asked = overlays.presentConfirmALert('Delete?', [{ text: 'Anna <b>', bold: true }, { text: ' loses her code' }]);
  expect((await appear(document.body, 'ion-alert .alert-message')).innerHTML).toBe('<b>Anna &lt;b&gt;</b> loses her code');
  await click(document.body, 'ion-alert button', button);
  expect(await asked).toBe(answer);
});

it('leaves no loading overlay behind, however its calls overlap', async () => {
  void overlays.presentLoading('One');
  await overlays.presentLoading('Two');
  expect(document.querySelectorAll('ion-loading')).toHaveLength(1);
  void overlays.presentLoading('Three');
  await overlays.dismissLoading();
  await settle();
  expect(document.querySelector('ion-loading')).toBeNull();
});
