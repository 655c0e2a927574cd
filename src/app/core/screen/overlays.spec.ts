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
    let go = (): void => undefined;
    const gone = new Promise<void>(resolve => (go = resolve));
    return Object.assign(document.createElement('div'), {
      present: async () => {
        this.shown.push(message);
        setTimeout(go, duration);
      },
      dismiss: async () => go(),
      onDidDismiss: () => gone,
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

  it('with news wait for nothing: the newest stands first, and what nobody could read yet below it', async () => {
    overlays.showToast('Saved', 20_000);
    overlays.showNews('Front door opened');
    await vi.advanceTimersByTimeAsync(1000);
    overlays.showNews('Battery low');
    overlays.showNews('FIRE');
    expect(document.getElementById('heard')!.textContent).toMatch(/FIRE$/);
    await vi.advanceTimersByTimeAsync(0);
    expect(toasts().shown).toEqual(['Saved', 'Front door opened', '<b>FIRE</b><br>Battery low<br>Front door opened']);
    await vi.advanceTimersByTimeAsync(3500);
    overlays.showNews('Sirens off');
    await vi.advanceTimersByTimeAsync(10_000);
    expect(toasts().shown.slice(3)).toEqual(['Sirens off']);
  });

  it('show many news in turns', async () => {
    for (let count = 1; count <= 8; count++) overlays.showNews(String(count));
    await vi.advanceTimersByTimeAsync(20_000);
    expect(toasts().shown.slice(1)).toEqual(['<b>8</b><br>7<br>6<br>5<br>4<br>3', '<b>2</b><br>1']);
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
