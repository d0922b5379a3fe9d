/** What Sketch & Guess lets people draw: things that everybody knows and that can be drawn in a minute. */
export const sketchWords: readonly string[] = `
  anchor, angel, ant, apple, arrow, avocado, backpack, balloon, banana, bandage, barn, basket, bat, bath, beach, bear, bee, bell,
  belt, bench, bicycle, bird, birthday cake, boat, bone, book, bottle, bow tie, bowl, box, bread, bridge, broom, brush, bucket, bus,
  butterfly, button, cactus, cage, camel, camera, campfire, candle, canoe, car, carrot, castle, cat, chain, chair, cheese, cherry,
  chicken, chimney, church, circus, clock, cloud, clown, coat, coffee, comb, compass, cookie, corn, cow, crab, crane, crocodile,
  crown, cup, curtain, desk, dice, dinosaur, dog, dolphin, door, dragon, dress, drum, duck, eagle, ear, egg, elephant, envelope,
  eye, feather, fence, fire engine, fireworks, fish, flag, flower, flute, fork, fountain, fox, frog, ghost, giraffe, glasses, glove,
  goat, grapes, guitar, hammer, hammock, hand, harp, hat, headphones, heart, hedgehog, helicopter, helmet, honey, horse, hot dog,
  house, ice cream, igloo, island, jacket, jellyfish, kangaroo, kettle, key, keyboard, kite, knife, ladder, lamp, leaf, lemon,
  lighthouse, lightning, lion, lipstick, lock, magnet, map, mask, microphone, mirror, monkey, moon, mountain, mouse, moustache,
  mushroom, nail, necklace, nest, nose, octopus, onion, owl, paintbrush, palm tree, pancake, panda, parachute, parrot, peacock,
  pear, pencil, penguin, piano, pie, pig, pineapple, pirate, pizza, planet, plate, popcorn, potato, present, pumpkin, pyramid,
  rabbit, radio, rain, rainbow, ring, river, robot, rocket, roller skate, rose, ruler, sailing boat, sandcastle, sandwich, saw,
  scarf, scissors, shark, sheep, shell, ship, shoe, shower, skateboard, skeleton, sledge, snail, snake, snowman, sock, spider,
  spoon, squirrel, stairs, star, strawberry, submarine, suitcase, sun, sunflower, swan, sword, table, teapot, telephone, telescope,
  television, tent, tie, tiger, toaster, toilet, tomato, tooth, toothbrush, tractor, traffic light, train, treasure, tree, trophy,
  trumpet, turtle, umbrella, unicorn, vase, violin, volcano, watch, waterfall, watermelon, whale, wheel, windmill, window, witch,
  wizard, worm, yacht, zebra`
  .trim()
  .split(/,\s+/);
