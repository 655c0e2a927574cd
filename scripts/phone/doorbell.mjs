const RATE = 22_050;
/** Hertz, and the second in which it begins. */
const TONES = [
  [659, 0],
  [523, 0.55],
];
const SECONDS = 2;

/** The sound of a doorbell call, as a WAV file: "ding, dong". */
export function doorbell() {
  const samples = Buffer.alloc(RATE * SECONDS * 2);
  for (let index = 0; index < RATE * SECONDS; index++) {
    const tones = TONES.map(([pitch, start]) => {
      const time = index / RATE - start;
      return time < 0 ? 0 : Math.sin(2 * Math.PI * pitch * time) * Math.exp(-4 * time) * Math.min(1, time * 200);
    });
    samples.writeInt16LE(Math.round(16_000 * tones.reduce((sum, tone) => sum + tone)), index * 2);
  }
  const head = Buffer.alloc(44);
  head.write('RIFF', 0);
  head.writeUInt32LE(36 + samples.length, 4);
  head.write('WAVEfmt ', 8);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20); // plain samples
  head.writeUInt16LE(1, 22); // mono
  head.writeUInt32LE(RATE, 24);
  head.writeUInt32LE(RATE * 2, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write('data', 36);
  head.writeUInt32LE(samples.length, 40);
  return Buffer.concat([head, samples]);
}
