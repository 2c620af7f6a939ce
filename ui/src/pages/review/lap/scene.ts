import * as three from "three";
import { OrbitControls } from "three/addons/controls/OrbitControls.js";

import type { Answer } from "../../../bridge/program";
import { zPointsUp } from "../../../games";
import { token } from "../../../look/token";
import type { Car } from "./cars";
import type { Sample } from "./compared";

export type View = "behind" | "above" | "free";
type Place = { x: number; y: number; z: number };
type Edges = Place & { left: number; right: number };

function roadOf(trace: Sample[], geometry: Answer<"get_track_geometry">): Edges[] {
  const half = 6; // m
  const surveyed = (geometry?.stations ?? []).flatMap(({ cx, cy, cz, half_width_l, half_width_r }) =>
    cx === null || cz === null ? [] : [{ x: cx, y: cy ?? 0, z: cz, left: half_width_l || half, right: half_width_r || half }],
  );
  return surveyed.length > 2 ? surveyed : trace.map(({ x, y, z }) => ({ x, y, z, left: half, right: half }));
}

// A closed band along these places
function ribbon(places: Edges[], lift: number, colour: (n: number) => three.Color) {
  const [positions, colours, corners] = [[], [], []] as [number[], number[], number[]];
  places.forEach(({ x, y, z, left, right }, n) => {
    const next = (n + 1) % places.length;
    const [before, after] = [places.at(n - 1)!, places[next]!];
    const side = new three.Vector2(before.z - after.z, after.x - before.x).normalize();
    positions.push(x + side.x * left, y + lift, z + side.y * left, x - side.x * right, y + lift, z - side.y * right);
    colours.push(...colour(n), ...colour(n));
    corners.push(2 * n, 2 * n + 1, 2 * next, 2 * next, 2 * n + 1, 2 * next + 1);
  });
  const shape = new three.BufferGeometry().setIndex(corners);
  shape.setAttribute("position", new three.Float32BufferAttribute(positions, 3));
  shape.setAttribute("color", new three.Float32BufferAttribute(colours, 3));
  return new three.Mesh(shape, new three.MeshBasicMaterial({ vertexColors: true, side: three.DoubleSide }));
}

function numberBoard(name: string) {
  const canvas = Object.assign(document.createElement("canvas"), { width: 128, height: 64 });
  const pen = Object.assign(canvas.getContext("2d")!, { font: `600 56px ${token("figures")}`, textAlign: "center" });
  pen.fillStyle = token("ink");
  pen.fillText(name, 64, 52, 128);
  // As large from every camera, above its car in the picture
  const board = new three.Sprite(new three.SpriteMaterial({ map: new three.CanvasTexture(canvas), sizeAttenuation: false }));
  board.scale.set(0.12, 0.06, 1);
  board.center.set(0.5, -0.3);
  board.position.y = 1;
  return board;
}

function body({ colour, name, ghost }: Car) {
  const paint = new three.MeshLambertMaterial({ color: token(colour), transparent: !!ghost, opacity: ghost ? 0.4 : 1 });
  const car = new three.Mesh(new three.BoxGeometry(2, 0.6, 4.6).translate(0, 0.5, 0), paint);
  car.add(new three.Mesh(new three.BoxGeometry(1.5, 0.45, 2).translate(0, 1, -0.3), paint));
  if (name) car.add(numberBoard(name));
  return car;
}

// A lap in 3D. Throws where there is no WebGL. Draws only when it is told to, or the free camera is moved.
export function openScene(canvas: HTMLCanvasElement, trace: Sample[], geometry: Answer<"get_track_geometry">, game: string | null) {
  const renderer = new three.WebGLRenderer({ canvas, antialias: true });
  renderer.setPixelRatio(devicePixelRatio);
  const scene = new three.Scene();
  scene.background = new three.Color(token("surface"));
  const world = new three.Group();
  world.scale.z = zPointsUp(game) ? -1 : 1;
  scene.add(world, new three.HemisphereLight(0xffffff, 0x333333, 3));

  const [asphalt, brake, throttle, coasting] = ["line", "loss", "gain", "ink-soft"].map((name) => new three.Color(token(name)));
  const pedal = (n: number) => (trace[n]!.brake > 0.05 ? brake! : trace[n]!.throttle > 0.05 ? throttle! : coasting!);
  world.add(ribbon(roadOf(trace, geometry), -0.1, () => asphalt!));
  world.add(ribbon(trace.map((sample) => ({ ...sample, left: 0.3, right: 0.3 })), 0.15, pedal));

  const camera = new three.PerspectiveCamera(55, 1, 2, 6000);
  const orbit = new OrbitControls(camera, canvas);
  const render = () => renderer.render(scene, camera);
  orbit.addEventListener("change", render);
  const bodies = new Map<string, three.Object3D>();

  function follow(own: three.Object3D, view: View) {
    const at = own.getWorldPosition(new three.Vector3());
    const eye = view === "above" ? new three.Vector3(0, 140, -30) : new three.Vector3(0, 7, -18);
    if (view === "free") camera.position.add(at.clone().sub(orbit.target));
    else camera.position.copy(own.localToWorld(eye));
    orbit.enabled = view === "free";
    orbit.target.copy(at);
    camera.lookAt(at);
  }
  return {
    // The driver's own car comes first
    draw(cars: Car[], view: View, width: number, height: number) {
      if (camera.aspect !== width / height) renderer.setSize(width, height, false);
      camera.aspect = width / height;
      camera.updateProjectionMatrix();
      bodies.forEach((each) => (each.visible = false));
      for (const car of cars) {
        if (!bodies.has(car.id)) world.add(bodies.set(car.id, body(car)).get(car.id)!);
        const shown = bodies.get(car.id)!;
        shown.visible = true;
        shown.position.set(car.x, car.y, car.z);
        shown.rotation.y = car.heading;
      }
      follow(bodies.get(cars[0]!.id)!, view);
      render();
    },
    close() {
      scene.traverse((each) => {
        if (each instanceof three.Mesh) each.geometry.dispose();
        if (each instanceof three.Sprite) each.material.map?.dispose();
        if (each instanceof three.Mesh || each instanceof three.Sprite) each.material.dispose();
      });
      orbit.dispose();
      renderer.dispose();
      renderer.forceContextLoss();
    },
  };
}
