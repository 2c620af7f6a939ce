(async () => {
  await shell.events.listen("tick", () => shell.invoke("took"));
  await shell.events.listen("ask", async (times) => {
    const start = performance.now();
    for (let i = 0; i < times; ++i) await shell.invoke("nothing");
    await shell.invoke("measured", { seconds: (performance.now() - start) / 1000 });
  });
  await shell.invoke("took");
})();
