-- What lies in the warehouses, and how it got there. `demo_rows` holds the demo company's own records.
create table warehouses (
  code text primary key,
  name text not null,
  city text not null,
  keeper text -- nobody keeps the newest one yet
);
insert into warehouses values
  ('K1', '中心仓', '云砚市', '黄柏'),
  ('K2', '北区仓', '北泽市', '邓涛'),
  ('K3', '南岭仓', '南岭市', '罗彬'),
  ('K4', '门店仓', '青屿市', null);

create table stock (
  warehouse text not null references warehouses,
  product text not null, -- as the sales database numbers them
  quantity integer not null,
  cost decimal(12, 2) not null,
  counted date, -- empty until somebody has counted it
  primary key (warehouse, product)
);
insert into stock
select
  warehouses.code,
  row ->> 'ccode',
  (row ->> 'istock') / warehouses.rowid,
  row ->> 'icost',
  iif((id + warehouses.rowid) % 4, date('2026-11-30', -(id % 28) || ' days'), null)
from demo_rows, warehouses where model = 'product' and (id + warehouses.rowid) % 5;

create table moves (
  number integer primary key,
  moved datetime not null,
  warehouse text not null references warehouses,
  product text not null,
  direction text not null, -- "in" or "out"
  quantity integer not null
);
insert into moves
with recursive
  numbers (number) as (select 1 union all select number + 1 from numbers where number < 8000),
  places as materialized (select row_number() over (order by warehouse, product) - 1 as place, * from stock)
select
  number,
  datetime('2025-01-02 08:00:00', (number * 127) || ' minutes'),
  warehouse,
  product,
  iif(number % 5 < 2, 'in', 'out'),
  1 + number * 37 % 60
from numbers join places on place = number * 7919 % (select count(*) from places);
