import { TestBed } from '@angular/core/testing';
import { frame, told } from '#testing/page';
import { LoggerService } from './logger.service.ts';
import { windowLogger } from './window-logger.ts';
import { WindowWork } from './window-work.ts';

it('who has left a window reads each failure once: what it said itself isn’t said again, a vendor’s reason is, with what it is about', () => {
  TestBed.configureTestingModule({ providers: frame() });
  const app = TestBed.inject(LoggerService);
  const window = new WindowWork();
  window.subject = () => 'Kitchen';
  const logger = windowLogger(app, window);
  const [deleted, refused] = [new Error('Not found'), new Error('Hub busy')];
  logger.markTold(deleted);
  app.markTold(refused);
  for (const isGone of [false, true]) {
    window.isGone = isGone;
    for (const failure of [deleted, refused]) logger.tell(failure);
  }
  expect(told().toasts).toEqual(['Kitchen: Something went wrong']);
});
