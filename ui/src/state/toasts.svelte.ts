// Short notices that go by themselves, the newest last.
class Toasts {
  shown = $state.raw<{ words: string }[]>([]);

  show(words: string) {
    const toast = { words };
    this.shown = [...this.shown.filter((other) => other.words !== words).slice(-2), toast];
    setTimeout(() => (this.shown = this.shown.filter((other) => other !== toast)), 6000);
  }
}
export const toasts = new Toasts();
