/** Notes, in Hz, by the sounds that users can choose. */
const tunes: Readonly<Record<string, readonly number[]>> = {
  notify_1: [880],
  notify_2: [659, 880],
  notify_3: [988, 784, 988],
  notify_4: [1175, 1568],
  notify_5: [523, 659],
  notify_6: [784, 988, 1175],
};
const NOTE = 0.12;
const VOLUME = 0.15;
let speaker: AudioContext | undefined;
let busyUntil = 0;

/** One at a time: a burst of messages is one sound. */
export function playSound(name: string): void {
  const notes = tunes[name];
  if (!notes) return;
  speaker ??= new AudioContext();
  void speaker.resume();
  const now = speaker.currentTime;
  if (now < busyUntil) return;
  busyUntil = now + notes.length * NOTE * 2;
  for (const [index, frequency] of notes.entries()) {
    const [note, volume] = [new OscillatorNode(speaker, { frequency }), new GainNode(speaker, { gain: 0 })];
    const start = now + index * NOTE;
    volume.gain.setValueAtTime(VOLUME, start);
    volume.gain.exponentialRampToValueAtTime(0.001, start + NOTE * 2);
    note.connect(volume).connect(speaker.destination);
    note.start(start);
    note.stop(start + NOTE * 2);
    if (index === notes.length - 1) note.onended = rest;
  }
}

/** A speaker that runs on in silence keeps the processor busy, and the machine awake. */
function rest(): void {
  busyUntil = 0;
  void speaker?.suspend();
}
