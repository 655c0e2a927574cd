import { Pipe, type PipeTransform } from '@angular/core';

/** For lines like "Hall · Opening detected": wherever they break, the dot stays behind the word before it. */
@Pipe({ name: 'dotted' })
export class DottedPipe implements PipeTransform {
  transform(line: string): string {
    return line.replace(/ +· */g, '\u00a0· ');
  }
}
