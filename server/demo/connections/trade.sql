-- What the company has sold: orders to customers, and sales over the counter. `demo_rows` holds the demo company's
-- own records.
create table regions (
  code text primary key,
  name text not null,
  manager text not null
);
insert into regions values ('E', '华东', '李娜娜'), ('N', '北方', '何俊'), ('S', '南岭', '欧阳清和'), ('W', '西部', '张唯一');

-- Some have no region yet, some no credit.
create table customers (
  code text primary key,
  name text not null,
  city text not null,
  region text references regions,
  trade text not null,
  level text not null,
  salesperson text not null,
  credit decimal(12, 2),
  since date not null,
  active integer not null
);
insert into customers
select
  row ->> 'ccode',
  row ->> 'cname',
  row ->> 'ccity',
  case
    when row ->> 'ccity' in ('云砚市', '松澜市', '临汐市') then 'E'
    when row ->> 'ccity' in ('北泽市', '鹿川市') then 'N'
    when row ->> 'ccity' in ('南岭市', '青屿市') then 'S'
  end,
  row ->> 'ctrade',
  row ->> 'clevel',
  row ->> 'csalesname',
  nullif(row ->> 'icredit', 0),
  row ->> 'dsince',
  row ->> 'bactive'
from demo_rows where model = 'customer';

create table products (
  code text primary key,
  name text not null,
  spec text not null,
  category text not null,
  unit text not null,
  price decimal(12, 2) not null,
  cost decimal(12, 2) not null
);
insert into products
select
  row ->> 'ccode', row ->> 'cname', row ->> 'cspec', row ->> 'ccategory', row ->> 'cunit', row ->> 'iprice', row ->> 'icost'
from demo_rows where model = 'product';

create table orders (
  code text primary key,
  order_date date not null,
  customer text not null references customers,
  kind text not null, -- "normal", "project" or "sample"
  payment text not null, -- "cash", "monthly" or "quarterly"
  urgent integer not null,
  total decimal(12, 2) not null,
  received decimal(12, 2) not null,
  salesperson text not null,
  entered datetime not null
);
insert into orders
select
  row ->> 'ccode',
  row ->> 'ddate',
  row ->> 'ccustomer',
  row ->> 'ctypecode',
  row ->> 'cpayment',
  row ->> 'burgent',
  row ->> 'itotal',
  row ->> 'ireceived',
  row ->> 'csalesname',
  (row ->> 'ddate') || printf(' %02d:%02d:00', 8 + id % 10, id * 7 % 60)
from demo_rows where model = 'order';
create index orders_of_customer on orders (customer);

create table order_lines (
  order_code text not null references orders,
  line integer not null,
  product text not null references products,
  quantity integer not null,
  price decimal(12, 2) not null,
  amount decimal(12, 2) not null,
  delivery_date date not null,
  primary key (order_code, line)
);
insert into order_lines
select
  demo_rows.row ->> 'ccode',
  lines.key + 1,
  lines.value ->> 'cproduct',
  lines.value ->> 'iquantity',
  lines.value ->> 'iprice',
  lines.value ->> 'iamount',
  lines.value ->> 'ddelivery'
from demo_rows, json_each(demo_rows.row, '$.order_lines') lines where model = 'order';

-- Twelve sales a day in three shops. Only some of their customers are known.
create table shop_sales (
  number integer primary key,
  sale_date date not null,
  shop text not null,
  customer text references customers,
  product text not null references products,
  quantity integer not null,
  amount decimal(12, 2) not null
);
insert into shop_sales
with recursive
  numbers (number) as (select 1 union all select number + 1 from numbers where number < 6000),
  goods as materialized (select row_number() over (order by code) - 1 as place, * from products),
  buyers as materialized (select row_number() over (order by code) - 1 as place, code from customers)
select
  number,
  date('2025-01-02', (number / 12) || ' days'),
  json_array('云砚总店', '南岭分店', '青屿分店') ->> (number % 3),
  buyers.code,
  goods.code,
  1 + number * 7 % 5,
  round((1 + number * 7 % 5) * price, 2)
from numbers
join goods on goods.place = number * 37 % (select count(*) from goods)
left join buyers on buyers.place = number * 11 % 150
order by number;
